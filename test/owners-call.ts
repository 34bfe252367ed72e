import { aroundEach } from "vitest";
import { begin, OWNER } from "../core/call/call.ts";

// Imported for this alone: each test of the file is the user's own call.
aroundEach((test) => begin(OWNER, test));
