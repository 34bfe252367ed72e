import { afterEach, expect, test, vi } from "vitest";
import { ColourTheme } from "../../desktop/theme.ts";
import { printPage } from "./print.ts";

afterEach(() => vi.useRealTimers());

test("two prints at once are both light, and the user's colours come back", async () => {
  vi.useFakeTimers();
  const theme = new ColourTheme();
  const showColours = () => {
    theme.colours = "dark";
  };
  showColours();
  const printed: string[] = [];
  const pdf = async () => {
    printed.push(theme.colours);
    return Buffer.alloc(0);
  };
  const shell = { window: { theme, ready: { pdf } }, showColours };

  const first = printPage(shell);
  // Only 100 of the 300 ms pass, so the second print starts while the first still waits. The first
  // ends at 300 and must leave the colours light for the second, which prints at 400.
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all([first, printPage(shell), vi.runAllTimersAsync()]);
  expect([...printed, theme.colours]).toEqual(["light", "light", "dark"]);
});
