// Friends, their Vozuds and the owner's named agents, loaded with the first of their conversations or pages.

import "./agents/conversation";
import "./agents/forms";
import "./conversation";
import "./history/history";
import "./network/contacts";
import "./network/joining";
import "./network/plus-menu";
import "./network/protocol";
import "./network/requests";
import "./hand-back";
import "./reminders/reply";
import "./send";
import { addSheet } from "../core/look/sheets";
import sheet from "./friends.css" with { type: "text" };

addSheet("friends", sheet);
