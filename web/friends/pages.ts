// Friends, their Vozuds and the owner's named agents, loaded with the first of their conversations or pages.

import "./conversation";
import { addSheet } from "../core/sheets";
import sheet from "./friends.css" with { type: "text" };

addSheet("friends", sheet);
