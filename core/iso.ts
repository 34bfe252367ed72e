/** Unix milliseconds as the stores keep them: this text sorts as the time does. */
export const iso = (ms: number): string => new Date(ms).toISOString();
