/** "Friday 1 January at 17:53": by this computer's clock, which is its user's, unless a zone is given. */
export const dayAndTime = (at: number, locale = "en-GB", timeZone?: string): string =>
  new Date(at).toLocaleString(locale, {
    ...{ weekday: "long", day: "numeric", month: "long", hour: "2-digit", minute: "2-digit" },
    timeZone,
  });
