import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { posix } from 'node:path';

const mostNumbers = 10_000;

/** "clip.final.mp4", "clip (2).final.mp4", "clip (3).final.mp4" …: names to try, one after another. */
export function* freeNames(path: ProjectPath): Generator<ProjectPath> {
  yield path;
  const name = posix.basename(path);
  // A name may begin with a dot that ends nothing.
  const dot = name.indexOf('.', 1);
  const [stem, ending] = dot < 0 ? [name, ''] : [name.slice(0, dot), name.slice(dot)];
  for (let number = 2; number < mostNumbers; number++)
    yield posix.join(posix.dirname(path), `${stem} (${number})${ending}`);
}
