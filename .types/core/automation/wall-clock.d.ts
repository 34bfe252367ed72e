/** Clock times and dates as people read them in a time zone, and the instants (UTC milliseconds) that they mean. */
export declare const HHMM: RegExp;
/** The form only: 2026-02-30 passes and means 2 March. */
export declare const YMD: RegExp;
export interface WallClock {
  y: number;
  /** 1 to 12. */
  mo: number;
  d: number;
  /** 0 is Sunday. */
  wd: number;
  h: number;
  mi: number;
}
/** Whether the time-zone database knows the name; no name stands for the default zone. */
export declare function validZone(zone: string | undefined): boolean;
export declare function wallOf(zone: string, instant: number): WallClock;
/**
 * The instant at which the zone's clocks show that date and so many minutes after midnight; days and minutes roll over.
 * A time that the zone skips or repeats gets the instant on which three corrections end: stored schedules rely on it.
 */
export declare function wallToUtc(zone: string, year: number, month: number, day: number, minutes: number): number;
/** Minutes after midnight of "HH:MM". */
export declare function mins(time: string): number;
export declare function ymd({ y, mo, d }: Pick<WallClock, "y" | "mo" | "d">): string;
