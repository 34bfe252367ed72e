/*
 * Renders the notes to static markup with fake storage and one sloping line from a mocked tool.
 * The test changes the same per-symbol settings that the component reads, so each render answers
 * to the change just before it.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { beforeEach, expect, test, vi } from "vitest";
import { alertWith, studySource } from "../../alerts/testing.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { sketch } from "../../drawings/testing.ts";
import { chartKindOf, priceScaleOf } from "../symbol-prefs.ts";
import { DrawnElsewhere } from "./drawn-elsewhere.tsx";

const drawings = [
  sketch("trend", [
    [1, 110],
    [5, 120],
  ]),
];
// Vitest hoists this call above the constant, so the list may only be read later, when useTool is
// called.
vi.mock("../../base/data/use-tool.ts", () => ({ useTool: () => ({ data: { drawings } }) }));

beforeEach(() => void fakeStorage());

test("an alert says that its chart shows its sloping line or its study elsewhere, for as long as it does", () => {
  const alert = alertWith({ line: { drawing: drawings[0].id, name: "Trend line" } });
  const said = () => renderToStaticMarkup(<DrawnElsewhere alert={alert} />);
  const [kind, scale] = [chartKindOf(alert.symbol), priceScaleOf(alert.symbol)];
  expect(said()).toBe("");
  scale.patch({ mode: "log" });
  expect(said()).toContain("skala biasa");
  // With the scale back to its default, the Renko bars alone must bring the note.
  scale.clear();
  kind.set("renko");
  expect(said()).toContain("skala biasa");
  const study = alertWith({ source: studySource("rsi", "rsi") });
  expect(renderToStaticMarkup(<DrawnElsewhere alert={study} />)).toContain("dihitung dari candle");
  kind.clear();
  expect(said()).toBe("");
});
