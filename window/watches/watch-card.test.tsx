import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { madeUpBoard } from "../dev/watch-data.ts";
import type { BoardCommands } from "./commands.ts";
import { WatchCard } from "./watch-card.tsx";

vi.mock("../base/app-context.ts", () => ({ useApp: () => ({ accounts: [] }), useAccount: () => ({}) }));

test.each([
  [false, "mengirim order sungguhan tanpa bertanya"],
  [true, "Ini akun netting"],
])("whoever switches an automatic watch on reads what it will do (netting: %s)", (netting, told) => {
  const [, watch] = madeUpBoard(2, 0, 0).watches;
  const commands = {} as BoardCommands;
  const card = { watch, commands, netting, real: !netting, oldRule: "", maxLot: null, heldUntil: undefined, now: 0 };
  const html = renderToStaticMarkup(<WatchCard {...card} question="on" busy={false} />);
  const question = html.slice(html.indexOf('role="alert"'), html.indexOf("</button>", html.indexOf('role="alert"')));
  expect(question).toContain(told);
  expect(question.includes("sungguhan")).toBe(!netting);
});
