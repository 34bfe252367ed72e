import { useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { PinView } from "../../shared/pin.ts";
import { currentPinState, requirePin, usePinState } from "../pin/state.ts";
import { keyOf } from "../state/schemas.ts";
import { stored } from "../state/stored.ts";
import { type CategoryId, categoryFromHash, isPinClosed, isPinGuarded, SETTINGS_CATEGORIES } from "./categories.ts";
import { SECTIONS } from "./sections.tsx";

const lastCategory = stored("zuv.set.cat", keyOf(SETTINGS_CATEGORIES), "akun");

const exists = (id: CategoryId | undefined): id is CategoryId => id !== undefined && SECTIONS[id] !== undefined;

/** The hash never names another category than the open one: a link to that would lead nowhere. */
function nameInHash(id: CategoryId): void {
  const named = categoryFromHash(location.hash);
  if (named && named !== id) history.replaceState(null, "", `#/pengaturan/${id}`);
}

type Gate = "unknown" | "open" | "locked";
const gateOf = (pin: PinView | undefined): Gate => (pin ? (pin.locked ? "locked" : "open") : "unknown");

/**
 * The open category; none for as long as it isn't known whether a PIN guards it. `open` asks for the PIN first where
 * one is needed.
 */
export function useCategory(onOpened: () => void): [CategoryId | undefined, (id: CategoryId) => Promise<void>] {
  const pin = usePinState();
  const [current, setCurrent] = useState<CategoryId>(
    () => [categoryFromHash(location.hash), lastCategory.get()].find(exists) ?? "akun",
  );
  const gate = gateOf(pin);
  const [seen, setSeen] = useState<Gate>("unknown");
  if (seen !== gate) {
    setSeen(gate);
    const leaves = gate === "locked" ? isPinGuarded(current, pin) : seen === "unknown" && isPinClosed(current, pin);
    if (leaves) setCurrent("tampil");
  }

  const open = async (id: CategoryId) => {
    const reason =
      id === "aman"
        ? t("Masukkan PIN untuk membuka pengaturan Keamanan.")
        : t("Masukkan PIN untuk membuka bagian ini.");
    if (!exists(id) || (isPinGuarded(id, currentPinState()) && !(await requirePin(reason)))) return nameInHash(current);
    setCurrent(id);
    lastCategory.set(id);
    onOpened();
  };
  useEffect(() => nameInHash(current), [current]);
  const latest = useRef(open);
  latest.current = open;
  useEffect(() => {
    const follow = () => {
      const id = categoryFromHash(location.hash);
      if (id) void latest.current(id);
    };
    addEventListener("hashchange", follow);
    return () => removeEventListener("hashchange", follow);
  }, []);

  return [gate === "unknown" && isPinGuarded(current, pin) ? undefined : current, open];
}
