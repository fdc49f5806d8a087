// What there is beyond this panel: the market of apps, other Vozuds, and the feedback board.

import "./discover/feedback";
import "./discover/market";
import "./discover/plaza";
