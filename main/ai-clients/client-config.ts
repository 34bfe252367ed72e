import { existsSync } from "node:fs";
import { readJsonFile } from "../../core/read-json-file.ts";
import { isRecord, recordOf } from "../../shared/is-record.ts";

/** An AI client's own settings, of which only the list of its servers is ours to change. */
export type Config = Record<string, unknown>;

/** Empty while there is no file; none when the file holds something else. */
export function readConfig(file: string): Config | undefined {
  if (!existsSync(file)) return {};
  try {
    const config = readJsonFile(file);
    return isRecord(config) ? config : undefined;
  } catch {
    return undefined;
  }
}

export const serversOf = ({ mcpServers }: Config): Config => recordOf(mcpServers);
