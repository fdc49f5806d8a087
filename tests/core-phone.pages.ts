// Phone pages that only the tests have, beside the panel's own. They use the frame the way every phone page does.

import { route } from "../web/core/address";
import { byName } from "../web/core/by-name";
import { boot } from "../web/core/frame/boot";
import { draw, html } from "../web/core/markup";
import { viewGuard } from "../web/core/page";
import { mBell, mShell, mTopTint } from "../web/core/page-parts/phone-frame";
import { mSpin } from "../web/core/page-parts/snapshots";
import { api } from "../web/core/requests/daemon";
import { fit } from "../web/core/shape";
import { mConfirm, mSheet } from "../web/core/surfaces/phone-sheets";
import { errCard } from "../web/core/toasts/toast";
import { rail, routes } from "../web/routes";

/**
 * The tests steer these pages from outside: through the address, which carries a length or a
 * colour, and through the answer they set for /api/scores.
 */
const pages = [
  route("score/:length?", {
    title: "蒸馏度",
    visit: [],
    async phone({ length }) {
      // Taken before the request and asked after it: an answer that comes once the owner has moved
      // on must not draw over the next page.
      const alive = viewGuard();
      const screen = mShell({ title: "蒸馏度", back: "#/me" });
      mSpin(screen);
      try {
        const { total } = fit({ total: 0 }, await api("/api/scores"));
        // A paragraph of this length is the whole markup of the screen.
        const long = "x".repeat(Math.max(0, Number(length) - "<p></p>".length));
        // With a length of 20 the text gets 13 letters, as "<p></p>" takes 7. Lengths below 7
        // still give an empty paragraph. Without a length the total is shown.
        if (alive()) draw(screen, html`<p>${length ? long : `蒸馏度 ${total}%`}</p>`);
      } catch (failure) {
        if (alive()) draw(screen, errCard(failure, ""));
      }
    },
  }),
  route("tinted/:colour", {
    title: "彩色",
    visit: [],
    phone({ colour }) {
      mShell({ title: colour, back: "", action: mBell(true) });
      mTopTint(colour);
    },
  }),
  route("asking", {
    title: "提问",
    visit: [],
    phone() {
      const screen = mShell({ title: "提问", tab: "nowhere" });
      draw(
        screen,
        html`<button id="delete">删除</button><button id="sheet">更多</button><button id="copy">复制</button>`,
      );
      // Looks the button up by its id, so it may be called only after draw has put the buttons
      // into the document.
      const onTap = (id: string, run: () => unknown) => {
        document.getElementById(id)!.onclick = run;
      };
      onTap("delete", async () => {
        const yes = await mConfirm(
          "删除「<i>周报</i>」？",
          html`<label><input type="checkbox">也删附件</label>`,
          {
            danger: true,
            okText: "删掉",
          },
        );
        screen.append(yes ? "删了。" : "没删。");
      });
      onTap("sheet", () => mSheet(html`<h2>更多</h2><button onclick="mHomePerf()">诊断</button>`));
      onTap("copy", () => byName.mCopy?.("名片", document.getElementById("copy")!));
    },
  }),
];

// The pages above go in beside the panel's own, so one run can move between both kinds.
boot([...pages, ...routes], rail);
