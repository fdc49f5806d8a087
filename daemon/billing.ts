// The account that pays for the models: how it stands, its money, and what the models have used.

import "./billing/bill";
import "./billing/budget";
import "./billing/orders";
import "./billing/usage";

export { modelAccount } from "./billing/account";
