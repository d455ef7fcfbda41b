import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { releaseFiles } from '@vantora/updates/feed/releaseFeed.ts';
import { signedFeed } from '@vantora/updates/feed/signature.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** By a download's name: the member of the feed that it fills. "" is the feed itself, which macOS reads. */
const kinds: [RegExp, string][] = [
  [/\.AppImage$/i, 'linux'],
  [/\.deb$/i, 'deb'],
  [/\.exe$/i, 'windows'],
  [/(?<!dar)win.*\.zip$/i, 'windowsZip'],
  [/x64.*\.zip$/i, 'x64'],
  [/\.zip$/i, ''],
];

interface Build {
  label: string;
  /** What `build.json` says of it. */
  about: Record<string, unknown> & { sha: string; pins?: boolean };
  downloads: Map<string, Record<string, unknown>>;
}

async function readBuild(folder: string, address: string, label: string): Promise<Build> {
  const about = (await readJsonOr(join(folder, label, 'build.json'), {})) as Build['about'];
  if (!about.sha) throw new Error(`${label}/build.json names no commit ("sha").`);
  const downloads: Build['downloads'] = new Map();
  for (const name of (await readdir(join(folder, label))).sort()) {
    const kind = kinds.find(([pattern]) => pattern.test(name))?.[1];
    if (kind === undefined) continue;
    if (downloads.has(kind)) throw new Error(`${label} holds two downloads for "${kind || 'macOS'}".`);
    const file = join(folder, label, name);
    const url = `${address}/${label}/${encodeURIComponent(name)}`;
    downloads.set(kind, { url, sha256: await hashOfFile(file), bytes: (await stat(file)).size });
  }
  return { label, about, downloads };
}

/** `latest`: a kind of copy that this build has nothing for gets the newest before it that has. */
function feedOf(build: Build, builds: Build[], isLatest: boolean, marks: object = {}) {
  const { about, label } = build;
  const earlier = isLatest ? builds.slice(builds.indexOf(build) + 1) : [];
  const entries = kinds.flatMap(([, kind]) => {
    const from = [build, ...earlier].find(({ downloads }) => downloads.has(kind));
    if (!from || (kind === '' && from !== build)) return [];
    const entry = from.downloads.get(kind)!;
    return kind === '' ? [] : [[kind, from === build ? entry : { ...entry, build: from.label }]];
  });
  const own = build.downloads.get('');
  return { build: label, sha: about.sha, ...own, ...Object.fromEntries(entries), ...marks, pins: about.pins === true };
}

/**
 * Writes and signs the feeds of a folder that holds a folder for each build ("b12", with its downloads and `build.json`).
 * `address`: where the folder will be found, without "/" at the end. The newest build is published last.
 */
export async function publishFolder(folder: string, address: string, privateKey: string): Promise<string> {
  const labels = (await readdir(folder)).filter((name) => buildNumber(name) !== undefined);
  labels.sort((one, other) => buildNumber(other)! - buildNumber(one)!);
  const builds: Build[] = [];
  for (const label of labels) builds.push(await readBuild(folder, address, label));
  const [latest] = builds;
  if (!latest) throw new Error(`${folder} holds no build: a folder like "b1".`);

  const notes = builds.map(({ about: { sha: _sha, pins: _pins, ...told }, label }) => ({ build: label, ...told }));
  const write = (name: string, content: object) => writeJson(join(folder, name), content);
  for (const [index, build] of builds.entries()) {
    await write(releaseFiles.notesOf(build.label), { schema: 1, ...notes[index] });
    await write(releaseFiles.feedOf(build.label), signedFeed(feedOf(build, builds, false), privateKey));
  }
  await write(
    releaseFiles.changelog,
    notes.map(({ scenes: _scenes, ...entry }: Record<string, unknown>) => entry),
  );
  const marks = (await readJsonOr(join(folder, 'marks.json'), {})) as object;
  await write(releaseFiles.latest, signedFeed(feedOf(latest, builds, true, marks), privateKey));
  return latest.label;
}
