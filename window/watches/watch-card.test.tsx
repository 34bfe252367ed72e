/*
 * Renders the card to static HTML and checks which warnings stand in it. No effect runs and
 * nothing is clicked, so each state comes in as props, over a made-up board whose first watch asks
 * and whose second enters by itself.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import { madeUpBoard } from "../dev/watch-data.ts";
import type { BoardCommands } from "./commands.ts";
import { WatchCard } from "./watch-card.tsx";

/**
 * The 30 minutes given here are the ones the last test looks for in the rendered text.
 */
const pause = because("news_unread", { limit: "news_block_minutes", pause: 30 });
vi.mock("../base/data/use-tool.ts", () => ({ useTool: () => ({ data: { why: [pause] } }) }));
vi.mock("../base/app-context.ts", () => ({ useApp: () => ({ accounts: [] }), useAccount: () => ({}) }));

test.each([
  [false, "mengirim order sungguhan tanpa bertanya"],
  [true, "Ini akun netting"],
])("whoever switches an automatic watch on reads what it will do (netting: %s)", (netting, told) => {
  const [, watch] = madeUpBoard(2, 0, 0).watches;
  const commands = {} as BoardCommands;
  const card = { watch, commands, netting, real: !netting, oldRule: "", maxLot: null, heldUntil: undefined, now: 0 };
  const html = renderToStaticMarkup(<WatchCard {...card} question="on" busy={false} />);
  // Cut from the alert to the end of the first button after it, so that the rest of the card can't
  // satisfy or spoil the checks.
  const question = html.slice(html.indexOf('role="alert"'), html.indexOf("</button>", html.indexOf('role="alert"')));
  expect(question).toContain(told);
  expect(question.includes("sungguhan")).toBe(!netting);
});

test("what enters by itself tells that the news pause isn't kept: as it is switched on, and while it is", () => {
  const [asks, enters] = madeUpBoard(2, 0, 0).watches;
  const card = { commands: {} as BoardCommands, netting: false, real: true, oldRule: "", maxLot: null, now: 0 };
  const tells = (watch: typeof asks, enabled: boolean, question?: "on") =>
    renderToStaticMarkup(
      <WatchCard {...card} watch={{ ...watch, enabled }} question={question} heldUntil={undefined} busy={false} />,
    ).includes("jeda 30 menit sekitar berita besar tidak dijaga");
  // In order: the entering watch as it is being switched on, while on, and while off with no
  // question; then the asking watch while on.
  expect([tells(enters, false, "on"), tells(enters, true), tells(enters, false), tells(asks, true)]).toEqual([
    ...[true, true],
    ...[false, false],
  ]);
});
