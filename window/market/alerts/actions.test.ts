import { beforeEach, expect, test, vi } from "vitest";
import { priceAlerts } from "../../alerts/store.ts";
import { alertWith } from "../../alerts/testing.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { offerTakeBack } from "../../base/widgets/take-back.tsx";
import { testDrawings } from "../../drawings/testing.ts";
import { alertLineMenu, moveAlertLine } from "./actions.ts";
import { alertRequest } from "./open.ts";

vi.mock("../../base/widgets/take-back.tsx", () => ({ offerTakeBack: vi.fn() }));

beforeEach(() => void fakeStorage());

const NOTHING = { shown: [], change() {} };

test("a fired alert is set again where its line is dropped, but not one whose time is over", () => {
  const [fired, over] = [alertWith({ state: "fired" }), alertWith({ id: "b", state: "fired", expires: 5 })];
  priceAlerts.set([fired, over]);
  for (const [id, to] of [
    ["a:a", 1.2],
    ["a:b", 1.3],
  ] as const)
    moveAlertLine({ id, price: 1 }, to, NOTHING);
  expect(priceAlerts.get()).toMatchObject([{ price: 1.2, state: "active" }, over]);
  expect(alertRequest.get()?.edit).toMatchObject({ id: "b", price: 1.3 });
});

test("one that was paused until its time was over is resumed by the dialog, which else leaves it paused", () => {
  const [resume, edit] = alertLineMenu(alertWith({ state: "paused", expires: 5 }));
  resume.run?.();
  expect(alertRequest.get()?.edit?.state).toBe("active");
  edit.run?.();
  expect(alertRequest.get()?.edit?.state).toBe("paused");
});

test("the horizontal line under an alert's goes with it, there and back, but not a locked one, nor another", async () => {
  const { drawings } = testDrawings();
  const level = (p: number, more = {}) => drawings.add({ kind: "hline", points: [{ t: 1, p }], ...more });
  await Promise.all([level(1.1), level(1.1, { locked: true }), level(1.15)]);
  const prices = () => drawings.list.map(({ points }) => points[0].p);
  priceAlerts.set([alertWith({ price: 1.1, digits: 5 })]);
  moveAlertLine({ id: "a:a", price: 1.1 }, 1.2, { shown: drawings.list, change: drawings.change });
  await vi.waitFor(() => expect(prices()).toEqual([1.2, 1.1, 1.15]));
  await vi.mocked(offerTakeBack).mock.lastCall?.[0].back?.();
  expect([prices(), priceAlerts.get()]).toMatchObject([[1.1, 1.1, 1.15], [{ price: 1.1 }]]);
});
