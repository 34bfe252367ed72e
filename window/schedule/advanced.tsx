/*
 * Shows the less common settings of a schedule in a fold: when it ends, when a team's run is left
 * out, and what happens to a missed run. Nothing here keeps the settings themselves: each control
 * reads the value it is given and reports changed fields through change. Only the fold's initial
 * state is held locally.
 */
import { useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { MomentInput } from "../base/widgets/moment-input.tsx";
import { NumberInput } from "../base/widgets/number-input.tsx";
import { Select } from "../base/widgets/select.tsx";
import { type PartProps, Row } from "./row.tsx";
import { dateInZone } from "./zones.ts";

function End({ value: { end, tz }, change }: PartProps) {
  // Picking a way to end replaces the whole end, so going from a date to a count drops the date.
  // The date offered is 30 days from today in the schedule's own zone, not the computer's.
  const ends = { never: undefined, date: { date: dateInZone(tz, 30) }, count: { count: 10 } };
  // When both are set the select shows the date, though both fields appear below.
  const chosen = end?.date ? "date" : end?.count ? "count" : "never";
  // A count is rounded and kept at 1 or more: 2.6 becomes 3, and 0 becomes 1.
  return (
    <Row label={t("Berakhir")}>
      <Select<keyof typeof ends>
        label={t("Berakhir")}
        value={chosen}
        options={[
          { value: "never", label: t("Tidak pernah") },
          { value: "date", label: t("Pada tanggal") },
          { value: "count", label: t("Setelah sekian kali") },
        ]}
        onChange={(by) => change({ end: ends[by] })}
      />
      {/* The field stays while it is empty, as it is for a moment whenever a date is typed anew. */}
      {end?.date !== undefined && (
        <MomentInput
          type="date"
          aria-label={t("Tanggal berakhir")}
          min={dateInZone(tz)}
          value={end.date}
          onChange={({ target }) => change({ end: { ...end, date: target.value } })}
        />
      )}
      {/* An AI may have given both: it ends with whichever comes first. */}
      {end?.count !== undefined && (
        <>
          <NumberInput
            className="schedule-number"
            aria-label={t("Jumlah kali")}
            empty
            max={10_000}
            step={1}
            value={end.count}
            onValue={(count) => change({ end: { ...end, count: Math.max(1, Math.round(count)) } })}
          />
          {t("kali")}
        </>
      )}
    </Row>
  );
}

/**
 * The first of each pair is a key of skip. With as const the keys stay literal types, so they can
 * index skip, while satisfies checks the words as phrases.
 */
const SKIP_RULES = [
  ["open_position", "masih ada posisi di simbol ini"],
  ["busy", "peluang sebelumnya belum selesai"],
  ["closed", "pasar simbol ini sedang tutup"],
] as const satisfies [string, Phrase][];

function SkipRules({ value: { skip }, change }: PartProps) {
  // A rule that isn't set shows as unticked. Unticking stores false rather than removing the key;
  // scheduleRequest leaves skip out once none of its rules is true.
  return (
    <Row label={t("Lewati bila")}>
      <div className="schedule-skips">
        {SKIP_RULES.map(([rule, words]) => (
          <label key={rule} className="schedule-together">
            <input
              type="checkbox"
              checked={skip?.[rule] ?? false}
              onChange={({ target }) => change({ skip: { ...skip, [rule]: target.checked } })}
            />
            {t(words)}
          </label>
        ))}
      </div>
    </Row>
  );
}

/** Folded at first, unless something in it differs from a new schedule. */
export function Advanced({ team, ...part }: PartProps & { team: boolean }) {
  const { kind, end, skip, missed = "catch_up" } = part.value;
  // Worked out at the first render only, so that editing a field doesn't fold or unfold the
  // section under the user. The busy rule isn't looked at, since a new team schedule already has
  // it on.
  const [open] = useState(Boolean(end?.date || end?.count || missed === "skip" || skip?.open_position || skip?.closed));
  const hint = [
    t("Aplikasi tertutup atau MT5 terputus pada waktunya."),
    ...(missed === "skip" ? [t("Yang terlambat sampai 2 menit tetap dijalankan.")] : []),
  ];
  // A single run has no end to set, and scheduleRequest sends none for it.
  return (
    <details className="schedule-advanced" open={open}>
      <summary>{t("Lanjutan")}</summary>
      {kind !== "once" && <End {...part} />}
      {team && <SkipRules {...part} />}
      <Row label={t("Bila terlewat")} hint={hint.join(" ")}>
        <Select
          label={t("Bila terlewat")}
          value={missed}
          options={[
            { value: "catch_up", label: t("Susulkan dalam 30 menit") },
            { value: "skip", label: t("Lewati") },
          ]}
          onChange={(missed) => part.change({ missed })}
        />
      </Row>
    </details>
  );
}
