import os from "node:os";
import { vi } from "vitest";

// A worker runs many files. Each begins without what the last one has left in the program's modules and in the page.
vi.unstubAllGlobals();
vi.useRealTimers();
vi.resetModules();

// Where a test moves the time of day, the computer has slept. Its clock was set if this doesn't go along.
os.uptime = () => Date.now() / 1000;
