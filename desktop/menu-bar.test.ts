/*
 * Checks the text that writeMenu makes and the click list it fills, without starting a host.
 */
import { expect, it } from "vitest";
import { writeMenu } from "./menu-bar.ts";

it("writes a menu as one plain line whose numbers lead back to the clicks", () => {
  const clicks: (() => void)[] = [];
  const clicked: string[] = [];
  const text = writeMenu(
    [
      { label: "Terhubung", detail: "Akun é\n1" },
      "separator",
      { label: "Ganti akun", submenu: [{ label: "A", checked: true, onClick: () => clicked.push("A") }] },
      { label: "Keluar", onClick: () => clicked.push("quit") },
    ],
    clicks,
  );
  expect(text).toMatch(/^[ -~]+$/);
  const [state, line, accounts, quit] = JSON.parse(text);
  expect(state).toMatchObject({ detail: "Akun é\n1", enabled: false });
  expect(line).toBe("separator");
  expect(accounts).toMatchObject({ enabled: true, submenu: [{ checked: true, enabled: true }] });
  // Numbers are places in the shared list, given in walking order: "Ganti akun" has no click and
  // gets -1, "A" gets 0, "Keluar" gets 1.
  clicks[accounts.submenu[0].id]();
  clicks[quit.id]();
  expect(clicked).toEqual(["A", "quit"]);
});
