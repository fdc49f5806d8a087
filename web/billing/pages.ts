// The bill of the model account, the cost centre and the recharge, loaded with the first of them.

import "./recharge";
import { addSheet } from "../core/look/sheets";
import sheet from "./billing.css" with { type: "text" };

export { viewBvBill } from "./bill";
export { mMeDetailUsage, viewUsage } from "./usage/page";

addSheet("billing", sheet);
