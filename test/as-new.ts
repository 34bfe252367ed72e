import { vi } from "vitest";

// A worker runs many files. Each begins without what the last one has left in the program's modules and in the page.
vi.unstubAllGlobals();
vi.useRealTimers();
vi.resetModules();
