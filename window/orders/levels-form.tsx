import { type FormEvent, useEffect, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { Button } from "../base/widgets/button.tsx";
import { useLayer } from "../base/widgets/layers.ts";
import { LevelFields, type LevelTyping, useLevelTyping } from "./level-fields.tsx";
import type { LevelChanges, LevelName, Levels } from "./typed-levels.ts";

interface LevelsFormProps extends LevelTyping {
  /** As they are now; a field that wasn't touched follows them. */
  levels: Levels;
  digits: number;
  limitPrice?: number | null;
  /** The field that the person came for. */
  focus: LevelName;
  /** Nothing can be sent now; what was typed stays. */
  away: boolean;
  /** `before`: the same levels as the person found them. */
  onPreview(changes: LevelChanges, before: LevelChanges): void;
  /** Escape leaves it. */
  onClose(): void;
}

/** Changes the levels of a position, and the price of an order. An empty stop loss or take profit removes it. */
export function LevelsForm({ levels, digits, focus, limitPrice, away, onPreview, onClose, ...kept }: LevelsFormProps) {
  const typing = useLevelTyping(levels, digits, kept);
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const opener = document.activeElement as HTMLElement | null;
    return () => {
      // The focus goes back to where it was, unless the person has moved on.
      if (document.activeElement === document.body) opener?.focus();
    };
  }, []);
  const focused = useRef<LevelName>(undefined);
  useEffect(() => {
    // When the form comes back with its screen it doesn't take the focus again: the person may be typing elsewhere.
    if (focused.current === focus) return;
    focused.current = focus;
    const field = form.current?.elements.namedItem(focus) as HTMLInputElement | null;
    field?.focus();
  }, [focus]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    typing.submit(onPreview);
  };
  useLayer("beside", form, onClose);
  return (
    <form ref={form} className="levels-form" onSubmit={submit}>
      <LevelFields {...{ typing, focus, limitPrice }} placeholder={t("Kosong = hapus")} />
      <Button type="submit" disabled={away || typing.unreadable.includes("price")}>
        {t("Preview perubahan")}
      </Button>
      {typing.unchanged && <p role="status">{t("Belum ada yang diubah.")}</p>}
    </form>
  );
}
