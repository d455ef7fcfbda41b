import { z } from 'zod';

/** Names that agents like to give to an input which is called otherwise here. */
const otherNames: Record<string, string[]> = {
  image: ['first_frame'],
  first_image: ['first_frame'],
  start_frame: ['first_frame'],
  end_frame: ['last_frame'],
  duration_seconds: ['duration'],
  path: ['file'],
  timestamp: ['time', 'at'],
  seconds: ['time', 'at'],
  at: ['time'],
  time: ['at'],
};

/** Refuses inputs that a tool does not have, and says which one was probably meant. */
export function strictInput<Shape extends z.core.$ZodLooseShape>(shape: Shape, toolName: string): z.ZodObject<Shape> {
  const inputs = Object.keys(shape);
  const refusal = (key: string) => {
    const meant = suggestion(key, inputs);
    const rest = meant
      ? `; did you mean ${meant}?`
      : inputs.length
        ? `; its inputs are ${inputs.join(', ')}`
        : '; it takes none';
    return `${key} is not an input of ${toolName}${rest}`;
  };
  return z.strictObject(shape, {
    error: (issue) => (issue.code === 'unrecognized_keys' ? issue.keys.map(refusal).join('. ') : undefined),
  }) as unknown as z.ZodObject<Shape>;
}

function suggestion(key: string, inputs: readonly string[]): string | undefined {
  const known = otherNames[key]?.find((name) => inputs.includes(name));
  if (known) return known;
  const near = inputs.map((name) => ({ name, distance: editDistance(key, name) }));
  near.sort((a, b) => a.distance - b.distance);
  const [best] = near;
  return best && best.distance <= Math.max(2, Math.floor(key.length / 3)) ? best.name : undefined;
}

/** How many letters must be put in, taken out or exchanged to make one word of the other. */
function editDistance(from: string, to: string): number {
  let row = Array.from({ length: to.length + 1 }, (_, index) => index);
  for (const [line, letter] of from.split('').entries()) {
    const next = [line + 1];
    for (const [place, other] of to.split('').entries())
      next.push(Math.min(next[place]! + 1, row[place + 1]! + 1, row[place]! + Number(letter !== other)));
    row = next;
  }
  return row.at(-1)!;
}
