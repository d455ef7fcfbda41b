import type { ReleaseFeed } from '@vantora/studio-contracts/channel.ts';
import { readBody, request } from '@vantora/system/http/request.ts';
import { UpdateFailure, failureDetail } from '../updateFailure.ts';
import { feedSignatureFault } from './signature.ts';

/** A download, and what its file has to be. */
interface Entry {
  url?: unknown;
  sha256?: unknown;
  bytes?: unknown;
  build?: unknown;
  /** For macOS: what has changed since the build before. */
  delta?: unknown;
}

/** A feed whose signature holds, as one kind of copy reads it. */
export interface CheckedFeed extends Entry {
  build: string;
  sha: string;
  /** The build that was published, where a kind of copy gets an older one. */
  release?: string;
  bad?: unknown;
  goodBuild?: unknown;
  badNote?: unknown;
  floor?: unknown;
  major?: unknown;
  pins?: unknown;
}

export const releaseFiles = {
  /** What every copy of the channel should run. */
  latest: 'latest.json',
  /** All builds with their notes, newest first; not signed. */
  changelog: 'changelog.json',
  feedOf: (build: string) => `${build}.json`,
  /** One build's notes with the scenes of its film. */
  notesOf: (build: string) => `${build}.notes.json`,
};

/** What a release must bring for such a copy, as its failure calls it. Any other kind gets the feed's own download. */
const required: Record<string, string> = {
  linux: 'AppImage',
  deb: '.deb',
  windows: 'Windows installer',
  windowsZip: 'Windows zip',
};

const mostBytes = 8 * 1024 * 1024;
const answersWithinMs = 15_000;

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

async function readFile(address: string, timeoutMs: number): Promise<unknown> {
  const answer = await request(address, { cache: 'no-store', timeoutMs });
  if (!answer.ok) {
    await answer.body?.cancel();
    throw new UpdateFailure('feed', `${answer.url || address} answered ${answer.status}`, {
      detail: `http_${answer.status}`,
    });
  }
  return JSON.parse((await readBody(answer, mostBytes)).toString()) as unknown;
}

function check(feed: unknown, file: string, key: string, keys: readonly string[]): CheckedFeed {
  const fault = isRecord(feed) ? feedSignatureFault(feed, keys) : 'it is not signed';
  if (fault) throw new UpdateFailure('feed', `${file} is refused: ${fault}`, { detail: 'unsigned' });
  const { build, sha, delta: _delta, ...rest } = feed as Record<string, unknown>;
  if (typeof build !== 'string' || typeof sha !== 'string')
    throw new UpdateFailure('feed', 'latest.json names no build', { detail: 'no_build' });
  const entry = rest[key];
  if (!isRecord(entry)) {
    if (key in required)
      throw new UpdateFailure('feed', `latest.json names no ${required[key]} for ${build}`, { detail: 'no_entry' });
    return feed as unknown as CheckedFeed;
  }
  const own = typeof entry.build === 'string' ? entry.build : build;
  return { ...rest, sha, ...entry, build: own, ...(key in required && { release: build }) };
}

/**
 * The folder of releases, also by its mirror. Nothing in it counts before its signature is checked, but for the notes:
 * they are texts, and whoever picks a build by them gets one whose feed is signed.
 */
export function createReleaseFolder(
  { folder, mirror, keys }: ReleaseFeed,
  { log, timeoutMs = answersWithinMs }: { log: (line: string) => void; timeoutMs?: number },
) {
  async function read<Content>(file: string, parse: (content: unknown) => Content): Promise<Content> {
    const readAt = async (base: string) => {
      try {
        return parse(await readFile(`${base}/${file}`, timeoutMs));
      } catch (failure) {
        if (failure instanceof UpdateFailure) throw failure;
        throw new UpdateFailure('feed', (failure as Error).message, { cause: failure });
      }
    };
    try {
      return await readAt(folder);
    } catch (failure) {
      if (!mirror || !isUnreachable(failure)) throw failure;
      const [why] = (failure as Error).message.split('\n');
      log(`feed: ${folder}/${file} unreachable (${why}); reading ${mirror}/${file}`);
      const found = await readAt(mirror).catch((second: unknown) => {
        throw isUnreachable(second) ? failure : second;
      });
      // Its downloads lie there as well.
      return JSON.parse(JSON.stringify(found).replaceAll(folder, mirror)) as Content;
    }
  }

  return {
    /** `key`: the kind of copy, as "linux". */
    feed: (file: string, key: string): Promise<CheckedFeed> => read(file, (content) => check(content, file, key, keys)),
    /** `changelog.json`, or one build's notes: outside input. */
    notes: (file: string): Promise<unknown> => read(file, (content) => content),
  };
}

export type ReleaseFolder = ReturnType<typeof createReleaseFolder>;

const isUnreachable = (failure: unknown) => ['dns', 'network', 'timeout'].includes(failureDetail(failure) ?? '');
