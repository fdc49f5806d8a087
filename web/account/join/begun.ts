// A join goes on without its page. So the tab remembers that it has begun one, until it is known to be over.

import { perTab, stored } from "../../core/stored";

export const joinBegun = stored("qz_join_begun", "", perTab);
