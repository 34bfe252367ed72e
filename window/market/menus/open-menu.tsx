import { useEffect } from "react";
import type { PagePoint } from "../../base/chart/geometry.ts";
import { AI_DENY, type AiMark } from "../../base/widgets/ai-marks.ts";
import { ContextMenu, type MenuItem } from "../../base/widgets/menu.tsx";
import { useMarket } from "../context.tsx";
import { screenStore } from "../screen-store.ts";

const openMenu = screenStore<{ x: number; y: number; items: readonly MenuItem[]; ai: AiMark; key: number } | null>(
  null,
);
let opened = 0;

/** The chart has one menu at a time; an entry of it may open the next. */
export const showMenu = ({ clientX: x, clientY: y }: PagePoint, items: readonly MenuItem[], ai = AI_DENY): void =>
  openMenu.set(items.length > 0 ? { x, y, items, ai, key: ++opened } : null);

export const closeMenu = (): void => openMenu.set(null);

export function OpenMenu() {
  const menu = openMenu.use();
  const { symbol } = useMarket();
  // biome-ignore lint/correctness/useExhaustiveDependencies: its entries name prices of the symbol that it was opened on
  useEffect(() => closeMenu, [symbol]);
  return (
    menu && <ContextMenu key={menu.key} x={menu.x} y={menu.y} items={menu.items} onClose={closeMenu} ai={menu.ai} />
  );
}
