// What the panel's address shows without a session, until the panel brings a sign-in page of its own.

export const SIGN_IN_PAGE = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>澄枢 · 登录</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<link rel="icon" href="/icon.svg">
<style>
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #f4f3ee; color: #333;
  font: 15px/1.6 -apple-system, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; }
form { width: min(320px, calc(100vw - 48px)); display: grid; gap: 12px; }
img { margin: 0 auto; }
h1 { margin: 0 0 8px; font-size: 17px; text-align: center; color: #2a6464; }
input, button { font: inherit; border-radius: 8px; padding: 10px 12px; }
input { border: 1px solid #d3cdba; background: #fff; }
button { border: 0; background: #2f7675; color: #fff; font-weight: 600; }
:focus-visible { outline: 3px solid #8fc4c2; outline-offset: 1px; }
p { margin: 0; min-height: 1.6em; color: #b04c2c; text-align: center; }
</style>
<form>
  <img src="/icon.svg" alt="" width="48" height="48">
  <h1>你的分身</h1>
  <input type="password" aria-label="密码" placeholder="输入密码进入" autocomplete="current-password" autofocus required>
  <button>解锁</button>
  <p role="alert"></p>
</form>
<script>
const form = document.querySelector("form");
const enter = () => location.pathname === "/login.html" ? location.replace("/index.html") : location.reload();
// A link on another site leads here even when the owner is signed in, as it brings no session along.
fetch("/api/auth/status").then((answer) => answer.json()).then(({ authed }) => authed && enter());
form.onsubmit = async (event) => {
  event.preventDefault();
  const body = JSON.stringify({ password: form.querySelector("input").value });
  const headers = { "Content-Type": "application/json" };
  const answer = await fetch("/api/auth/login", { method: "POST", headers, body }).catch(() => null);
  if (answer?.ok) enter();
  else form.querySelector("p").textContent = answer ? (await answer.json()).error : "连不上，再试一次";
};
</script>
`;
