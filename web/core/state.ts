// What the whole panel knows about this installation.

export const panel = {
  /** The version shown beside the brand, without "v". */
  _qzVersion: "",
  /** The runner that thinks for the Vozud. */
  _agentRunner: "",
  /** Unread messages of all conversations; `showChatUnread` writes it. */
  _mChatUnread: 0,
  /** Unread notices; `showUnreadNotices` writes it. */
  _unreadNotices: 0,
  /** Matters that wait for the owner, on the phone's matters tab. */
  _mtpYouN: 0,
};
