/** ISO text of epoch seconds, without milliseconds that are zero. Broker times keep showing the broker's own clock. */
export declare function isoFromUnix(seconds: number): string;
/** What the broker's clock is ahead of UTC, to the half hour unless an hour is cut into more parts. */
export declare function serverUtcOffsetHours(serverTime: number, nowMs?: number, partsOfAnHour?: number): number;
