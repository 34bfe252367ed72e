/** As a `ref`, for what a press has brought: in a low window the slip may be scrolled to somewhere else. */
export const intoSight = (told: HTMLElement | null): void => told?.scrollIntoView({ block: "nearest" });
