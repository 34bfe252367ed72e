/** The headings of a table's columns of figures. */
export const NumberHeads = ({ names }: { names: readonly string[] }) =>
  names.map((name) => (
    <th key={name} className="num">
      {name}
    </th>
  ));
