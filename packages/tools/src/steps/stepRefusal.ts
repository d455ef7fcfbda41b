import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { realpath } from 'node:fs/promises';
import { isAbsolute, relative, sep } from 'node:path';

/** A step that the app will not do as it was asked. `why` is for reports. */
export class StepRefused extends Refusal {
  override name = 'StepRefused';
  readonly why: 'outside' | 'stray_shell' | 'arguments' | 'no_turn';

  constructor(why: StepRefused['why'], sentence: string, options?: ErrorOptions) {
    super(sentence, options);
    this.why = why;
  }
}

/**
 * The first of `roots` that holds a path, links followed, and the path as that root names it. An agent in a sandbox must
 * not reach through the app what it cannot reach by itself.
 */
export async function keptInside(roots: readonly Folder[], path: string): Promise<{ root: Folder; inner: string }> {
  for (const given of roots) {
    for (const root of new Set([given, await realpath(given).catch(() => given)])) {
      const inner = relative(root, path);
      if (inner.split(sep)[0] === '..' || isAbsolute(inner)) continue;
      if (!inner || (await insideProject(root, inner).catch(() => undefined))) return { root, inner };
    }
  }
  throw new StepRefused('outside', `${path} lies outside ${roots.join(' and ')}.`);
}
