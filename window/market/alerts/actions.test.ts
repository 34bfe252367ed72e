/*
 * Checks what a moved alert line and the first entries of its menu do to the alert store and to
 * the request for the dialog.
 */
import { beforeEach, expect, test } from "vitest";
import { priceAlerts } from "../../alerts/store.ts";
import { alertWith } from "../../alerts/testing.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { alertLineMenu, moveAlertLine } from "./actions.ts";
import { alertRequest } from "./open.ts";

// `void` keeps the hook from returning a value: Vitest would run a returned function as cleanup.
beforeEach(() => void fakeStorage());

test("a fired alert is set again where its line is dropped, but not one whose time is over", () => {
  const [fired, over] = [alertWith({ state: "fired" }), alertWith({ id: "b", state: "fired", expires: 5 })];
  priceAlerts.set([fired, over]);
  moveAlertLine("a:a", 1.2);
  moveAlertLine("a:b", 1.3);
  // Nothing is awaited, so the new price must be in the store as soon as moveAlertLine returns.
  expect(priceAlerts.get()).toMatchObject([{ price: 1.2, state: "active" }, over]);
  expect(alertRequest.get()?.edit).toMatchObject({ id: "b", price: 1.3 });
});

test("one that was paused until its time was over is resumed by the dialog, which else leaves it paused", () => {
  // The switch and the edit entry come first, in this order.
  const [resume, edit] = alertLineMenu(alertWith({ state: "paused", expires: 5 }));
  resume.run?.();
  expect(alertRequest.get()?.edit?.state).toBe("active");
  edit.run?.();
  expect(alertRequest.get()?.edit?.state).toBe("paused");
});
