/*
 * Holds the form parts of the share dialog. They read the choices from `share` and report a change
 * as a partial object to `choose`, which merges it and sets a new `now`; the card, the preview and
 * these controls then follow from the new choices. The only state kept here is whether the title
 * was just emptied. The pick list shows `offered`, what passes the filters, while its caption
 * counts what of that is ticked.
 */
import { type ReactNode, useId, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { CLOCK_ZONES, toZoneDate, zoneClockText } from "../../base/clocks.ts";
import { weekdayShort } from "../../base/format.ts";
import { keyOf } from "../../base/state/schemas.ts";
import { Field } from "../../base/widgets/field.tsx";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { toggled } from "../../base/widgets/toggled.ts";
import { SHARE_SIZES } from "../card/style.ts";
import { CurrencyChips, CurrencyTag, ImpactChoice } from "../parts.tsx";
import { releaseKey } from "../releases.ts";
import { listTitle } from "./cards.ts";
import { MAX_TITLE, shareRange } from "./choices.ts";
import type { Share } from "./use-share.ts";

/**
 * Taken from the table of sizes, so a size added there gets its radio button here too.
 */
const SIZES = keyOf(SHARE_SIZES).options;

/** A caption over a group that names itself to screen readers. */
function Captioned({ caption, children }: { caption: string; children: ReactNode }) {
  return (
    <div className="calendar-share-group">
      <span className="calendar-caption" aria-hidden>
        {caption}
      </span>
      {children}
    </div>
  );
}

/** Which releases a list holds. */
export function ContentControls({ share }: { share: Share }) {
  // Another content clears the user's title, so the card goes back to the usual one for what it
  // now holds. Choosing the week also sets the impact to high, in the same call; the user can
  // lower it again afterwards.
  const { choices, choose, clock } = share;
  // Worked out for the week whatever content is chosen, since it only names that option: on
  // Saturday and Sunday it reads "Minggu depan".
  const week = shareRange("week", choices.now, clock);
  return (
    <>
      <Captioned caption={t("Isi")}>
        <SegmentedChoice
          label={t("Isi")}
          value={choices.content}
          options={[
            { value: "today", label: t("Hari ini") },
            { value: "tomorrow", label: t("Besok") },
            { value: "week", label: t(week.next ? "Minggu depan" : "Minggu ini") },
            { value: "pick", label: t("Pilih sendiri") },
          ]}
          onChange={(content) => choose({ content, title: "", ...(content === "week" && { impact: "high" }) })}
        />
      </Captioned>
      <Captioned caption={t("Dampak")}>
        <ImpactChoice value={choices.impact} onChange={(impact) => choose({ impact })} />
      </Captioned>
      <Captioned caption={t("Mata uang")}>
        <CurrencyChips chosen={choices.currencies} onChange={(currencies) => choose({ currencies })} />
      </Captioned>
      {choices.content === "pick" && <PickList share={share} />}
    </>
  );
}

/**
 * `offered` is undefined until there is an answer, and empty when the answer has nothing that
 * passes the filters; the two get different messages. Ticks are kept as keys and survive a change
 * of filter: with three ticked and one of them filtered out, the caption says 2, and the third is
 * back, still ticked, once the filter lets it through.
 */
function PickList({ share: { choices, choose, offered, made, clock, error } }: { share: Share }) {
  const { ticked } = choices;
  const caption = t("Rilis yang dibagikan ({n})", { n: made?.count ?? 0 });
  const toggle = (key: string) => choose({ ticked: toggled(ticked, key) });
  return (
    <Captioned caption={caption}>
      <fieldset className="calendar-share-picks" aria-label={caption}>
        {!offered && !error && <p className="muted">{t("Membaca kalender…")}</p>}
        {offered?.length === 0 && <p className="muted">{t("Tidak ada rilis yang cocok dengan filter ini.")}</p>}
        {offered?.map((release) => {
          // Must be the same key that useShare looks up in `ticked`, or a ticked box wouldn't
          // bring its release onto the card.
          const key = releaseKey(release);
          return (
            <label key={key}>
              <input type="checkbox" checked={ticked.includes(key)} onChange={() => toggle(key)} />
              <span className="muted">
                {weekdayShort(toZoneDate(release.at, clock.zone, clock.offset).getUTCDay())}{" "}
                {zoneClockText(release.at, clock.zone, clock.offset)}
              </span>{" "}
              <CurrencyTag code={release.currency} /> <span>{release.event}</span>
            </label>
          );
        })}
      </fieldset>
    </Captioned>
  );
}

/** How the picture looks. */
export function LookControls({ share: { choices, choose, clock } }: { share: Share }) {
  // Radio buttons form one group by their shared name; an id made for this component keeps them
  // apart from other groups in the window.
  const sizeGroup = useId();
  // The clock is "server" only while the offset is unknown. No Indonesian time can be worked out
  // then, so a sentence takes the place of the zone choice. The zone in the choices stays as it
  // was and counts again once the offset is there.
  return (
    <>
      <Captioned caption={t("Ukuran")}>
        <div className="calendar-share-sizes" role="radiogroup" aria-label={t("Ukuran")}>
          {SIZES.map((size) => (
            <label key={size}>
              <input type="radio" name={sizeGroup} checked={choices.size === size} onChange={() => choose({ size })} />
              <b>{t(SHARE_SIZES[size].label)}</b> <small>{t(SHARE_SIZES[size].hint)}</small>
            </label>
          ))}
        </div>
      </Captioned>
      <div className="calendar-share-pair">
        {clock.zone === "server" ? (
          <p className="calendar-caption">{t("Jam server broker belum terbaca: gambar memakai jam server.")}</p>
        ) : (
          <Captioned caption={t("Jam di gambar")}>
            <SegmentedChoice
              label={t("Jam di gambar")}
              value={choices.zone}
              options={[
                ...CLOCK_ZONES.map(({ zone, label }) => ({ value: zone, label })),
                { value: "all", label: t("Ketiganya") },
              ]}
              onChange={(zone) => choose({ zone })}
            />
          </Captioned>
        )}
        <Captioned caption={t("Warna gambar")}>
          <SegmentedChoice
            label={t("Warna gambar")}
            value={choices.theme}
            options={[
              { value: "light", label: t("Terang") },
              { value: "dark", label: t("Gelap") },
            ]}
            onChange={(theme) => choose({ theme })}
          />
        </Captioned>
      </div>
    </>
  );
}

/**
 * An empty `title` in the choices means the usual title, which the field shows as if it had been
 * typed.
 */
export function TitleField({ share: { choices, choose, made, range } }: { share: Share }) {
  // An emptied title gets the usual text back only when the field is left: else its last letter couldn't be deleted.
  const [emptied, setEmptied] = useState(false);
  // A single release has its card from the start, so listTitle serves only a list whose calendar
  // isn't there yet. It is also what listCard uses, so the text doesn't change when the card
  // arrives.
  const usual = made?.card.title ?? listTitle(choices.content, range);
  return (
    <Field label={t("Judul")}>
      {(control) => (
        <LimitedInput
          {...control}
          most={MAX_TITLE}
          value={choices.title || (emptied ? "" : usual)}
          placeholder={usual}
          onChange={({ target: { value } }) => {
            // Deleting the last letter stores "", so the card shows the usual title at once while
            // the field stays blank. Typing a new letter ends that state, as leaving the field
            // does.
            setEmptied(value === "");
            choose({ title: value });
          }}
          onBlur={() => setEmptied(false)}
        />
      )}
    </Field>
  );
}

/**
 * The rows keep their figures either way: the choice goes along as `showFx` of the card, and is
 * remembered for the next time the dialog opens.
 */
export function FiguresSwitch({ share: { choices, choose } }: { share: Share }) {
  return (
    <label className="calendar-share-figures">
      <input type="checkbox" checked={choices.fx} onChange={(event) => choose({ fx: event.target.checked })} />
      {t("Tampilkan perkiraan dan angka sebelumnya")}{" "}
      <small>{t("Rilis yang sudah keluar menampilkan angka aktual dengan ▲ / ▼ terhadap perkiraan.")}</small>
    </label>
  );
}
