/** Written beside the file and moved over it: after a crash the file is the old one or the new one, never half of each. */
export declare function replaceFile(path: string, content: string | Uint8Array, mode?: number): void;
