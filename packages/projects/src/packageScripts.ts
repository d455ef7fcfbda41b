import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';

/**
 * The tool by its place in an installed app, which no other computer and no later version has, with the program that runs
 * it. A path inside the project is the person's own.
 */
const shippedTool =
  /(?:(?:"[^"]*\bnode(?:\.exe)?"|'[^']*\bnode'|(?<![^\s(;&|])(?:[^\s"'(;&|]*[\\/])?node(?:\.exe)?)(?:\s+--?[\w=-]+)*\s+)?(?:"(?:[a-z]:)?[\\/][^"]*[\\/]vantora\.mjs"|'(?:[a-z]:)?[\\/][^']*[\\/]vantora\.mjs'|(?<![^\s(;&|])(?:[a-z]:)?[\\/](?:\\ |[^\s"'])*[\\/]vantora\.mjs)(?=[\s;&|)]|$)/gi;

/** Makes a project's scripts run `published` (a package and its version) in place of the tool inside an app. */
export async function repairPackageScripts(project: string, published: string): Promise<void> {
  const text = await readInside(project, 'package.json').then(String, () => '');
  if (!text.includes('vantora.mjs')) return;
  let manifest: { scripts?: Record<string, unknown> } | null;
  try {
    manifest = JSON.parse(text) as typeof manifest;
  } catch {
    return;
  }
  const scripts = manifest?.scripts;
  if (typeof scripts !== 'object' || !scripts) return;
  const before = JSON.stringify(scripts);
  for (const [name, script] of Object.entries(scripts))
    if (typeof script === 'string') scripts[name] = script.replace(shippedTool, `npx --yes ${published}`);
  if (JSON.stringify(scripts) === before) return;
  const indent = /^[ \t]+(?=")/m.exec(text)?.[0] ?? 2;
  const repaired = JSON.stringify(manifest, null, indent) + (text.endsWith('\n') ? '\n' : '');
  await writeInside(project, 'package.json', repaired).catch((failure: unknown) => {
    // A film that may only be looked at opens all the same.
    if (!['EACCES', 'EPERM', 'EROFS'].includes(codeOf(failure) ?? '')) throw failure;
  });
}
