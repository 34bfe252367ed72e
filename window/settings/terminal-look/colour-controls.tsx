/*
 * Edits the terminal's colours for either the light or the dark theme: a scheme, and an own text
 * or background colour on top of it. Nothing is kept here: each choice is patched into the shared
 * preferences and comes back through `prefs`. Two views of them are used side by side, the stored
 * choices and the colours in effect, and the contrast warning is worked out from the latter.
 */
import { useId } from "react";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { Button } from "../../base/widgets/button.tsx";
import {
  coloursInUse,
  type TerminalColours,
  type TerminalPrefs,
  terminalPrefs,
  terminalTheme,
} from "../../terminal/look/prefs.ts";
import { type SchemeId, TERMINAL_SCHEMES } from "../../terminal/look/schemes.ts";
import { SettingRow } from "../section.tsx";
import { contrastRatio } from "./contrast.ts";

/**
 * The lowest contrast that brings no warning, as WCAG asks for normal text at level AA. White on
 * #777777 is about 4.48, so it still warns.
 */
const READABLE = 4.5;

/**
 * In the order they are offered. The phrases stay untranslated here, because this list is built
 * once at load; `SchemeChoice` translates them as it renders.
 */
const SCHEMES: { id: SchemeId; name: Phrase; about: Phrase }[] = [
  { id: "light", name: "Terang", about: "Latar putih, warna gelap yang tegas" },
  { id: "dark", name: "Gelap", about: "Latar hitam kebiruan" },
  { id: "dim", name: "Redup", about: "Hangat dan tidak silau, untuk malam hari" },
  { id: "contrast", name: "Kontras tinggi", about: "Hitam pekat, teks putih" },
];

/**
 * Reads the scheme's own table, so the user's own colours don't alter the sample. Each colour is
 * also a React key: the four must differ within a scheme.
 */
function Swatch({ scheme }: { scheme: SchemeId }) {
  const { background, foreground, red, green, yellow, blue } = TERMINAL_SCHEMES[scheme];
  return (
    <span className="tm-swatch" style={{ background, color: foreground }} aria-hidden>
      Aa
      {[red, green, yellow, blue].map((colour) => (
        <i key={colour} style={{ background: colour }} />
      ))}
    </span>
  );
}

function SchemeChoice({ value, onChange }: { value: SchemeId; onChange(scheme: SchemeId): void }) {
  // A name of its own for each instance, or radio buttons of two mounted choices would act as one
  // group.
  const group = useId();
  return (
    <fieldset>
      <legend>{t("Skema warna")}</legend>
      <div className="tm-schemes">
        {SCHEMES.map(({ id, name, about }) => (
          <label key={id}>
            <Swatch scheme={id} />
            <input type="radio" name={group} checked={id === value} onChange={() => onChange(id)} />
            <b>{t(name)}</b> <small>{t(about)}</small>
          </label>
        ))}
      </div>
    </fieldset>
  );
}

/**
 * `own` is the stored choice and may be empty; it only decides whether the way back to the scheme
 * is offered. The picker shows `inEffect`, since a colour input needs a full colour even when none
 * was chosen.
 */
function OwnColour(props: { name: string; inEffect: string; own: string; onChange(own: string): void }) {
  const { name, inEffect, own, onChange } = props;
  return (
    <SettingRow name={name}>
      {own && (
        <Button kind="quiet" small onClick={() => onChange("")}>
          {t("Ikut skema")}
        </Button>
      )}
      <code>{inEffect}</code>
      <input type="color" aria-label={name} value={inEffect} onChange={({ target }) => onChange(target.value)} />
    </SettingRow>
  );
}

/** The colours of one of the program's two themes. */
export function ColourControls({ prefs, dark }: { prefs: TerminalPrefs; dark: boolean }) {
  const colours = coloursInUse(prefs, dark);
  const { foreground, background } = terminalTheme(prefs, dark);
  const ratio = contrastRatio(foreground, background);
  // The patch replaces the theme's whole entry, so the present fields are spread in first: without
  // them, `change({ fg })` would lose the scheme and the background. Picking another scheme
  // likewise leaves the own colours stored.
  const change = (fields: Partial<TerminalColours>) =>
    terminalPrefs.patch({ [dark ? "dark" : "light"]: { ...colours, ...fields } });
  return (
    <>
      <SchemeChoice value={colours.scheme} onChange={(scheme) => change({ scheme })} />
      <OwnColour name={t("Warna teks")} inEffect={foreground} own={colours.fg} onChange={(fg) => change({ fg })} />
      <OwnColour name={t("Warna latar")} inEffect={background} own={colours.bg} onChange={(bg) => change({ bg })} />
      {ratio < READABLE && (
        <p className="tm-look-warning" role="status">
          {t("Teks dan latar ini terlalu mirip (kontras {n}:1). Pilih warna yang lebih berbeda supaya mudah dibaca.", {
            n: formatNumber(ratio, 1),
          })}
        </p>
      )}
    </>
  );
}
