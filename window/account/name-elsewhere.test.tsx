/*
 * Calls the naming hooks inside small components, since hooks work only during a render, and
 * compares the markup with the expected names. The tests change the shared `app` in place, so
 * their order counts: the second starts with `allShown` still false, and the third replaces the
 * accounts.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { setHideAccountNumbers } from "./hidden-numbers.ts";
import { useNameByKey, useNameElsewhere, useNamesElsewhere } from "./name-elsewhere.ts";

const app = vi.hoisted(() => {
  const active = { key: "Real:1", login: "1", label: "Utama", alias: "Utama" };
  return { active, accounts: [active], allShown: false };
});
vi.mock("../base/app-context.ts", () => ({ useApp: () => app }));

const Name = ({ of }: { of: string }) => useNameByKey()(of);

test("an account is named by its key, and one that was forgotten shows no number while those are hidden", () => {
  fakeStorage();
  // A function, so that each call renders anew and picks up the setting for hidden numbers.
  // "Real:50012345" isn't among the accounts, which leaves only the part after the colon as its
  // name.
  const names = () => ["Real:1", "Real:50012345"].map((key) => renderToStaticMarkup(<Name of={key} />));
  expect(names()).toEqual(["Utama", "50012345"]);
  setHideAccountNumbers(true);
  // The label stays as it is, while the bare number keeps its last three digits.
  expect(names()).toEqual(["Utama", "•••345"]);
});

/**
 * `join` writes undefined as an empty string, so a lone space means that neither hook gave a name.
 */
const Elsewhere = () => [useNameElsewhere()("Real:1"), useNamesElsewhere()(["Real:1"])].join(" ");

test("the active account is named where all accounts are on the screen, and not on its own", () => {
  fakeStorage();
  expect(renderToStaticMarkup(<Elsewhere />)).toBe(" ");
  app.allShown = true;
  expect(renderToStaticMarkup(<Elsewhere />)).toBe("Utama Utama");
});

/**
 * "Demo:7" is on the screen. The hook for several keys names it all the same, because "Live:7"
 * beside it is not.
 */
const Twins = () => [useNameElsewhere()("Live:7"), useNamesElsewhere()(["Demo:7", "Live:7"])].join("; ");

test("accounts to which two brokers gave the same number are told apart", () => {
  fakeStorage();
  Object.assign(app, {
    accounts: ["Demo", "Live"].map((server) => ({
      key: `${server}:7`,
      login: "7",
      label: `7 @ ${server}`,
      alias: null,
    })),
    active: { key: "Demo:7" },
    allShown: false,
  });
  expect(renderToStaticMarkup(<Twins />)).toBe("7 @ Live; 7 @ Demo, 7 @ Live");
});
