// Groups, loaded with the first of their conversations or forms.

import "./conversation";
import "./create";
import "./joining";
