/**
 * Reads translate and scale functions out of a CSS transform and writes them as tween properties,
 * in the order of the table.
 */
const LENGTH = String.raw`\s*(-?[\d.]+)(px|%)?\s*`;
const PARTS: [RegExp, string[]][] = [
  [new RegExp(String.raw`translate\(${LENGTH},${LENGTH}\)`, 'i'), ['x', 'y']],
  [new RegExp(String.raw`translateX\(${LENGTH}\)`, 'i'), ['x']],
  [new RegExp(String.raw`translateY\(${LENGTH}\)`, 'i'), ['y']],
  [/scale\(\s*([\d.]+)\s*\)/i, ['scale']],
];

/** `translate(10%, -20px) scale(1.5)` as a tween says it: "xPercent: 10, y: -20, scale: 1.5". */
export function transformAsTween(transform: string): string {
  return PARTS.flatMap(([pattern, names]) => {
    const found = pattern.exec(transform);
    // Each length fills two groups, number and unit: x reads 1 and 2, y reads 3 and 4. Scale has
    // no unit group, so it never becomes a percentage.
    return found
      ? names.map((name, at) => `${name}${found[2 * at + 2] === '%' ? 'Percent' : ''}: ${found[2 * at + 1]}`)
      : [];
  }).join(', ');
}
