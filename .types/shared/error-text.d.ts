/** What a failure says, whatever was thrown. */
export declare function errorText(error: unknown): string;
