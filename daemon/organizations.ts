// The organizations that the owner's Vozud works in.

import "./organizations/joined";
import "./organizations/resources";
import "./organizations/work";
