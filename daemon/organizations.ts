// The organizations that the owner's Vozud works in.
