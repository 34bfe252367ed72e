/*
 * Draws one button for a group of tools, with a flyout that lists the whole group. A click takes
 * the offered tool in hand; when it is there already, the click toggles the flyout, or puts the
 * tool down if the group has no other. A long press or a right click opens the flyout as well. The
 * browser still sends a click after a long press, so the hold and the click handler must work as a
 * pair.
 */
import { type PointerEvent, useEffect, useRef, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { LineIcon } from "../../base/widgets/icons.tsx";
import { MenuList } from "../../base/widgets/menu.tsx";
import { KINDS, kindName } from "../kinds/index.ts";
import { DRAWING_GLYPHS, glyph } from "../prefs.ts";
import type { DrawingTool } from "../record.ts";
import { offeredTool, railTools, type ToolGroup } from "./groups.ts";
import { RailButton } from "./rail-button.tsx";

const HOLD_MS = 300;

function Glyphs({ onChosen }: { onChosen(): void }) {
  const chosen = glyph.use();
  return (
    <fieldset className="dw-glyphs" aria-label={t("Ikon yang ditaruh")}>
      {DRAWING_GLYPHS.map((icon) => (
        <button
          key={icon}
          type="button"
          aria-label={t("Ikon {icon}", { icon })}
          aria-pressed={icon === chosen}
          onClick={() => {
            // Stored before `onChosen` picks the icon tool, so the tool comes in hand with this
            // glyph already chosen.
            glyph.set(icon);
            onChosen();
          }}
        >
          {icon}
        </button>
      ))}
    </fieldset>
  );
}

/** A press that lasts. `wasHeld` answers whether the click that has just come ended one. */
function useHold(onHold: () => void) {
  // One object for the component's whole life: the timer and the click handler must see the same
  // `held`, and changing it needs no render.
  const hold = useRef<{ timer?: ReturnType<typeof setTimeout>; held: boolean }>({ held: false }).current;
  const stop = () => clearTimeout(hold.timer);
  // A button that is removed during a press must not run its timer afterwards.
  useEffect(() => () => clearTimeout(hold.timer), [hold]);
  function onPointerDown({ button }: PointerEvent) {
    // Reset for every mouse button, before the check for the main one, so a hold from an earlier
    // press can't swallow the click of this one.
    hold.held = false;
    if (button !== 0) return;
    hold.timer = setTimeout(() => {
      hold.held = true;
      onHold();
    }, HOLD_MS);
  }
  // Ending the press stops the timer but leaves `held` alone, because the click comes after the
  // pointer is up and still has to read it.
  return {
    handlers: { onPointerDown, onPointerUp: stop, onPointerLeave: stop, onPointerCancel: stop },
    // A click that came by a key has no count.
    wasHeld: (clicks: number) => clicks > 0 && hold.held,
  };
}

interface GroupButtonProps {
  group: ToolGroup;
  tool: DrawingTool | null;
  disabled: boolean;
  onPick(tool: DrawingTool | null): void;
}

/** Offers the group's last tool; the others are in a flyout. */
export function GroupButton({ group, tool, disabled, onPick }: GroupButtonProps) {
  const [open, setOpen] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  const hold = useHold(() => setOpen(true));
  const offered = offeredTool(group, railTools.use());
  // Only the offered tool lights the button. Another tool of the group, picked from the flyout or
  // by a key, does so once the rail has remembered it and it has become the offered one.
  const active = tool === offered;
  const several = group.tools.length > 1;
  const { icon, keys } = KINDS[offered];
  const tip = keys ? `${kindName(offered)} (${keys})` : kindName(offered);
  const words = { tip, group: group.name().toLowerCase() };

  // Closes the flyout along with the pick. The button and the glyphs in the foot come through
  // here; the menu's items call `onPick` themselves.
  function pick(next: DrawingTool | null) {
    setOpen(false);
    onPick(next);
  }

  return (
    <div ref={place} className="dw-group">
      <RailButton
        label={kindName(offered)}
        tip={several ? t("{tip}. Klik lagi, tahan, atau klik kanan untuk alat {group} lainnya", words) : tip}
        icon={icon}
        aria-pressed={active}
        disabled={disabled}
        {...(several && hold.handlers)}
        onClick={({ detail }) => {
          // The hold has opened the flyout already. Without this return, the click that ends it
          // would close the flyout again, by the toggle or by a pick.
          if (hold.wasHeld(detail)) return;
          if (several && active) setOpen(!open);
          else pick(active ? null : offered);
        }}
        onContextMenu={(event) => {
          event.preventDefault();
          // The browser's menu is held back in any case, but a group of one tool or a disabled
          // button has no flyout to open.
          setOpen(several && !disabled);
        }}
      />
      {several && (
        <button
          type="button"
          className="dw-more"
          aria-label={t("Alat {group} lainnya", words)}
          aria-haspopup="menu"
          aria-expanded={open}
          disabled={disabled}
          onClick={() => setOpen(!open)}
        >
          <LineIcon path="M9 5l7 7-7 7" size={9} />
        </button>
      )}
      {open && place.current && (
        <MenuList
          label={group.name()}
          anchor={place.current}
          placement="right-start"
          onClose={() => setOpen(false)}
          items={group.tools.map((one, i) => ({
            label: kindName(one),
            heading: i === 0 ? group.name() : undefined,
            picture: <LineIcon path={KINDS[one].icon} size={16} />,
            keys: KINDS[one].keys,
            radio: true,
            checked: one === tool,
            run: () => onPick(one),
          }))}
          foot={group.tools.includes("icon") && <Glyphs onChosen={() => pick("icon")} />}
        />
      )}
    </div>
  );
}
