/**
 * The time for measuring ages, in milliseconds. It goes on through the computer's sleep, and through a clock that is set
 * back: otherwise whatever is good for a moment would be good again for hours. It is not the time of day.
 */
export declare function steadyNow(): number;
