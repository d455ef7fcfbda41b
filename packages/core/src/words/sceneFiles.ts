import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';

const mostFiles = 20;

/** Captions first: they stand last, and are never among the scenes that are left out. */
function sourcesIn(html: string): string[] {
  const hosts = parseComposition(html).querySelectorAll(`[${ATTRIBUTE.compositionSrc}]`);
  const [scenes, captions] = [false, true].map((are) =>
    hosts.filter((host) => host.hasAttribute(CAPTION_ATTRIBUTES.recording) === are),
  ) as [typeof hosts, typeof hosts];
  return [...captions, ...scenes].map((host) => host.getAttribute(ATTRIBUTE.compositionSrc)!);
}

/**
 * The texts of a film's scenes and of theirs, by their path as it is written, the nearest first. `known` holds texts
 * that an edit has changed and not written yet; what cannot be read is left out.
 */
export async function sceneFiles(
  html: string,
  readText: (path: string) => Promise<string | null>,
  known: Readonly<Record<string, string>> = {},
  most = mostFiles,
): Promise<Record<string, string>> {
  const files = new Map<string, string>();
  // A set that grows while it is read is a queue in which nothing stands twice.
  const queue = new Set(sourcesIn(html));
  for (const path of queue) {
    if (files.size === most) break;
    const text = Object.hasOwn(known, path) ? known[path]! : await readText(path).catch(() => null);
    if (text === null) continue;
    files.set(path, text);
    for (const inner of sourcesIn(text)) queue.add(inner);
  }
  return Object.fromEntries(files);
}
