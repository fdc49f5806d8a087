// What the daemon tells of other Vozuds' home pages. It fetches them on the owner's behalf.

import { anything, dict, optional, type Shaped } from "../../core/shape";

/** Something that was posted on a home page, by "vozud" on its owner's behalf. */
const MOMENT = { id: "", ts: "", text: "", by: "" };
export type Moment = Shaped<typeof MOMENT>;

/** What the page itself says. */
const HOME_FEED = {
  name: "",
  bio: "",
  distill: 0,
  friend_count: 0,
  moment_count: 0,
  follower_count: 0,
  honor: "",
  tags: [""],
  /** A `path` lies under the page's public address. */
  groups: [{ name: "", rows: [{ title: "", desc: optional(""), path: optional("") }] }],
  moments: [MOMENT],
};
export type HomeFeed = Shaped<typeof HOME_FEED>;

export const PEER_HOME = {
  name: "",
  /** Missing when the page couldn't be read; `error` then says why. */
  feed: optional(HOME_FEED),
  /** The page's public address, which ends in "/u". */
  homepage: "",
  following: false,
  is_friend: false,
  error: "",
};
export type PeerHome = Shaped<typeof PEER_HOME>;

/** The latest posts of everybody whom the owner follows, newest first. */
export const FOLLOWING_FEED = {
  items: [{ fp: "", name: "", moment: MOMENT }],
  /** One entry for each person whose home page couldn't be read. */
  errors: dict(anything()),
  following: 0,
};
export type FollowingFeed = Shaped<typeof FOLLOWING_FEED>;
