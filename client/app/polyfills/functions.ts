/** Polyfills of functions that the client calls and some supported browsers lack. */
const FUNCTIONS: [owner: object, functions: object][] = [
  [
    Array.prototype,
    {
      toReversed(this: unknown[]) {
        return [...this].reverse();
      },
      toSorted(this: unknown[], compare?: (a: unknown, b: unknown) => number) {
        return [...this].sort(compare);
      },
      with(this: unknown[], index: number, value: unknown) {
        // Object.assign writes one computed key onto the copy, so the original array stays as it
        // was. A negative index counts from the end: with three items, -1 becomes key 2.
        return Object.assign([...this], { [index < 0 ? this.length + index : index]: value });
      },
    },
  ],
  [
    Map,
    {
      groupBy(items: Iterable<unknown>, keyOf: (item: unknown, index: number) => unknown) {
        const groups = new Map<unknown, unknown[]>();
        for (const [index, item] of [...items].entries()) {
          const key = keyOf(item, index);
          const group = groups.get(key);
          if (group) group.push(item);
          else groups.set(key, [item]);
        }
        return groups;
      },
    },
  ],
];

for (const [owner, functions] of FUNCTIONS) {
  for (const [name, value] of Object.entries(functions)) {
    // The `in` check keeps a native function where there is one. defineProperty leaves the new
    // property non-enumerable, so a `for...in` loop over an array does not list it.
    if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true });
  }
}
