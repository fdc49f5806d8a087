// Whose panel this is, and on which of the owner's devices the Vozud is at home. Signing in is account/session.ts.

import "./account/devices";
import "./account/first-run";
import "./account/join";
