/** ISO text of epoch seconds, without milliseconds that are zero. Broker times keep showing the broker's own clock. */
export function isoFromUnix(seconds: number): string {
  return new Date(seconds * 1000).toISOString().replace(".000Z", "Z");
}
