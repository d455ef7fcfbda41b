import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';

const file = '.vantora/cloud-render.json';
/** The service keeps a render for so long. */
const keptMs = 24 * 60 * 60_000;

const settings = z.object({
  format: z.string(),
  resolution: z.string(),
  quality: z.string(),
  fps: z.number(),
  composition: z.string().optional(),
});
type Settings = z.infer<typeof settings>;

const order = z.object({
  /** The service makes and charges one film for it. */
  key: z.string().min(1),
  at: z.number(),
  /** The state of the project that is rendered. */
  film: z.string(),
  settings,
});

const unreadable =
  'What this project’s last cloud render has come to can’t be read, and it may be charged already. Export on this computer.';

/**
 * The key for a render in the cloud. One that was broken off, or whose answer was lost, may be rendering and charged: asked
 * for again as it was, it is collected under its old key. `newKey` is written down before anything is sent.
 */
export async function cloudOrder(
  project: Folder,
  wish: { film: string; settings: Settings },
  newKey: string,
): Promise<string> {
  const text = await unlessMissing(readInside(project, file).then(String));
  const last = text === undefined ? undefined : parse(text);
  // A film that was changed since is another one; what was rendered of it before is of no use.
  const isOpen = last && last.film === wish.film && Math.abs(Date.now() - last.at) < keptMs;
  if (isOpen && isSame(last.settings, wish.settings)) return last.key;
  if (isOpen)
    throw new Refusal(
      `Your last cloud render of this project may already be rendering and charged. Render it again at ${wordsOf(last.settings)}. It isn’t charged twice, and then every other export is free to go.`,
    );
  await writeJsonInside(project, file, { key: newKey, at: Date.now(), ...wish } satisfies z.infer<typeof order>);
  return newKey;
}

/** Its film is saved, or there will be none. */
export const cloudOrderIsOver = (project: Folder): Promise<void> => removeInside(project, file);

function parse(text: string): z.infer<typeof order> {
  try {
    return order.parse(JSON.parse(text));
  } catch (cause) {
    throw new Refusal(unreadable, { cause });
  }
}

const isSame = (one: Settings, other: Settings) =>
  (['format', 'resolution', 'quality', 'fps', 'composition'] as const).every((name) => one[name] === other[name]);

const wordsOf = ({ format, fps, quality, resolution }: Settings) =>
  `${resolution}, ${format.toUpperCase()}, ${quality} quality, ${Number(fps.toFixed(2))} frames a second`;
