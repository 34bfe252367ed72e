// Runs the benchmarks of one built file, and sends each row to the process that started it.
import { pathToFileURL } from "node:url";

const { benches } = await import(pathToFileURL(process.argv[2]).href);
for (const { what, bound, run } of benches) {
  const row = { what, bound, ...(await run()) };
  await new Promise((sent) => process.send(row, sent));
}
process.exit(0);
