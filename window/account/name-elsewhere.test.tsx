import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { setHideAccountNumbers } from "./hidden-numbers.ts";
import { useNameByKey } from "./name-elsewhere.ts";

vi.mock("../base/app-context.ts", () => ({ useApp: () => ({ accounts: [{ key: "Real:1", label: "Utama" }] }) }));

const Name = ({ of }: { of: string }) => useNameByKey()(of);

test("an account is named by its key, and one that was forgotten shows no number while those are hidden", () => {
  fakeStorage();
  const names = () => ["Real:1", "Real:50012345"].map((key) => renderToStaticMarkup(<Name of={key} />));
  expect(names()).toEqual(["Utama", "50012345"]);
  setHideAccountNumbers(true);
  expect(names()).toEqual(["Utama", "•••345"]);
});
