/** One queue and one cache for what the editor derives from media: frames of strips, posters, waves, beats. */

export type AssetKind = 'video' | 'composition' | 'waveform' | 'beats';
export type AssetPriority = 'overscan' | 'visible' | 'interaction';

export interface Loaded<Value> {
  value: Value;
  /** Bytes. */
  weight: number;
  dispose?: () => void;
}

export interface AssetRequest<Value> {
  /** Names the asset within its project and session. */
  key: string;
  projectId: string;
  sessionEpoch: number;
  kind: AssetKind;
  priority: AssetPriority;
  /**
   * Read from the request of the lease that goes last, not from the one that created the entry.
   */
  discardWhenReleased?: boolean;
  /** Stops when the signal says so. */
  load: (signal: AbortSignal) => Promise<Loaded<Value>>;
}

export type AssetSnapshot<Value> =
  | { status: 'queued' | 'loading' }
  | { status: 'ready'; value: Value }
  | { status: 'error'; error: Error };

/**
 * One asset, shared by its leases. `request` is that of the first who asked: its `load` is the one
 * that runs, also on a new try.
 */
interface Entry {
  request: AssetRequest<unknown>;
  snapshot: AssetSnapshot<unknown>;
  leases: Set<{ priority: AssetPriority; listener: () => void }>;
  /**
   * Set anew by each start and kept after the end. It also tells a load whether it is still the
   * entry's latest.
   */
  running?: AbortController;
  loaded?: Loaded<unknown>;
  /**
   * By the loader's clock; it means something only while the status is `error`.
   */
  failedAt: number;
  /**
   * A running count of accesses, not a time.
   */
  lastAccess: number;
}

const RANKS: Record<AssetPriority, number> = { overscan: 0, visible: 1, interaction: 2 };
/**
 * One shared object, so repeated reads of an unknown asset give the same reference.
 */
export const QUEUED: AssetSnapshot<never> = { status: 'queued' };

/**
 * Both times hold for all kinds, whatever their names say: a failure rests for 15 seconds, and a
 * load is given up after 60. `entries` caps a whole partition, `ofOneProject` the share of a
 * single project in it.
 */
export const BUDGETS = {
  /** Loads at a time. A dozen decoders would take the film's own time. */
  running: { video: 1, composition: 1, waveform: 3, beats: 1 } satisfies Record<AssetKind, number>,
  metadataFailureTtlMs: 15_000,
  thumbnailLoadTimeoutMs: 60_000,
  pictures: { bytes: 96 * 2 ** 20, entries: 2_500, ofOneProject: 1_800 },
  waveforms: { bytes: 64 * 2 ** 20, entries: 400, ofOneProject: 300 },
};

/**
 * Priority and `load` take no part: requests that differ only in these meet in one entry.
 */
const keyOf = ({ projectId, sessionEpoch, kind, key }: AssetRequest<unknown>) =>
  `${projectId}\n${sessionEpoch}\n${kind}\n${key}`;
const partitionOf = ({ request }: Entry) =>
  request.kind === 'waveform' || request.kind === 'beats' ? 'waveforms' : 'pictures';
/**
 * The most urgent lease decides for all who share the asset.
 */
const rankOf = ({ leases }: Entry) => Math.max(...[...leases].map(({ priority }) => RANKS[priority]));

/**
 * An entry goes from queued to loading, then to ready or error. A hold sends a loading one back to
 * queued, and so does a new lease on a failure that has rested. Changes that may free or need a
 * slot call `pump`, which alone starts loads. The statuses in `entries` are the only record of
 * what is running.
 */
export function createMediaAssetLoader(budgets = BUDGETS, now = () => performance.now()) {
  const entries = new Map<string, Entry>();
  const held = new Set<AssetKind>();
  let accesses = 0;
  let isHidden = false;
  let isPumpDue = false;

  const withStatus = (status: AssetSnapshot<unknown>['status']) =>
    [...entries.values()].filter(({ snapshot }) => snapshot.status === status);

  function become(entry: Entry, snapshot: AssetSnapshot<unknown>) {
    entry.snapshot = snapshot;
    // Goes over a copy, because a listener may release or add leases while it is being told.
    for (const { listener } of [...entry.leases]) listener();
  }

  // Once aborted, a load still under way finds itself outdated and disposes of its own result;
  // what is already loaded is disposed of here.
  function remove(entry: Entry) {
    entries.delete(keyOf(entry.request));
    entry.running?.abort();
    dispose(entry.loaded);
  }

  /** After the work in hand: a strip leases its frames one by one, and gives them back so. */
  function pump() {
    if (isPumpDue) return;
    isPumpDue = true;
    queueMicrotask(() => {
      isPumpDue = false;
      if (isHidden) return;
      // A copy, since the counts are used up below and the budgets must stay as they are.
      const room = { ...budgets.running };
      for (const { request } of withStatus('loading')) room[request.kind] -= 1;
      const waiting = withStatus('queued').filter(({ request }) => !held.has(request.kind) && room[request.kind] > 0);
      // Higher rank first; among equals, the one whose last access lies further back.
      waiting.sort((one, other) => rankOf(other) - rankOf(one) || one.lastAccess - other.lastAccess);
      // The count is tested before it is lowered: with one slot, the first entry sees 1 and
      // starts, the next sees 0 and waits.
      for (const entry of waiting) if (room[entry.request.kind]-- > 0) void start(entry);
    });
  }

  async function start(entry: Entry) {
    const running = (entry.running = new AbortController());
    // False after a hold, a removal, a timeout or a newer start. Without this check an old load
    // could overwrite the state of the one that replaced it.
    const isCurrent = () => entry.running === running && !running.signal.aborted;
    const fail = (error: Error) => {
      // Aborting first makes this run outdated, so whatever the load still brings is disposed of
      // or ignored.
      running.abort(error);
      entry.failedAt = now();
      become(entry, { status: 'error', error });
      evictFailures();
      pump();
    };
    const timer = setTimeout(() => {
      const message = `Thumbnail load timed out after ${budgets.thumbnailLoadTimeoutMs}ms`;
      if (isCurrent()) fail(new DOMException(message, 'TimeoutError'));
    }, budgets.thumbnailLoadTimeoutMs);
    // Happens before the first `await`, so the next `pump` already counts this entry as loading.
    become(entry, { status: 'loading' });
    try {
      const loaded = await entry.request.load(running.signal);
      if (!isCurrent()) return dispose(loaded);
      entry.loaded = loaded;
      become(entry, { status: 'ready', value: loaded.value });
      evict(partitionOf(entry));
      evictFailures();
    } catch (failure) {
      if (isCurrent()) fail(failure instanceof Error ? failure : new Error(String(failure)));
    } finally {
      clearTimeout(timer);
      // Runs for outdated loads too, as `finally` follows the early return.
      pump();
    }
  }

  const mayBeTriedAgain = ({ failedAt }: Entry) => now() - failedAt >= budgets.metadataFailureTtlMs;

  /** A failure is kept only so that it is not repeated at once. */
  function evictFailures() {
    for (const entry of withStatus('error')) if (entry.leases.size === 0 && mayBeTriedAgain(entry)) remove(entry);
  }

  /** What was looked at longest ago goes first; what somebody shows stays. */
  function evict(partition: 'pictures' | 'waveforms') {
    const budget = budgets[partition];
    const cached = withStatus('ready').filter((entry) => partitionOf(entry) === partition);
    let bytes = cached.reduce((sum, { loaded }) => sum + loaded!.weight, 0);
    let count = cached.length;
    // If the whole partition is within one project's share, no project can be over it, and
    // counting by project is spared.
    if (bytes <= budget.bytes && count <= budget.ofOneProject) return;
    const ofProject = new Map<string, number>();
    for (const { request } of cached) ofProject.set(request.projectId, (ofProject.get(request.projectId) ?? 0) + 1);
    for (const entry of cached.toSorted((one, other) => one.lastAccess - other.lastAccess)) {
      const own = ofProject.get(entry.request.projectId)!;
      // Skips rather than stops, as a later entry may belong to a project over its share. Of 2,000
      // light pictures, 1,900 from one project, that project loses its 100 oldest unleased ones
      // and the others stay.
      if (entry.leases.size > 0 || (bytes <= budget.bytes && count <= budget.entries && own <= budget.ofOneProject))
        continue;
      bytes -= entry.loaded!.weight;
      count -= 1;
      ofProject.set(entry.request.projectId, own - 1);
      remove(entry);
    }
  }

  return {
    /** All who lease one asset share one load. The listener hears each change of its snapshot. */
    acquire(request: AssetRequest<unknown>, listener: () => void) {
      // An existing entry keeps its first request; from this one only the priority, the listener
      // and the discard flag count.
      const entry = entries.get(keyOf(request)) ?? {
        request,
        snapshot: QUEUED,
        leases: new Set(),
        failedAt: 0,
        lastAccess: 0,
      };
      entries.set(keyOf(request), entry);
      // Those who hold it since it failed hear of the new try too.
      if (entry.snapshot.status === 'error' && mayBeTriedAgain(entry)) become(entry, QUEUED);
      const lease = { priority: request.priority, listener };
      entry.leases.add(lease);
      entry.lastAccess = ++accesses;
      pump();
      return {
        updatePriority(priority: AssetPriority) {
          lease.priority = priority;
          entry.lastAccess = ++accesses;
          pump();
        },
        release() {
          // A second release of the same lease finds nothing to delete and ends here, so it cannot
          // take the asset from other holders.
          if (!entry.leases.delete(lease) || entry.leases.size > 0) return;
          const { status } = entry.snapshot;
          // A queued or loading asset that nobody holds is removed, which aborts its load. A
          // recent failure stays, so that leasing it again does not repeat it at once.
          const isWorthKeeping = status === 'ready' || (status === 'error' && !mayBeTriedAgain(entry));
          if (!isWorthKeeping || request.discardWhenReleased) remove(entry);
          // While it was shown it could not go, however full the cache.
          else evict(partitionOf(entry));
          pump();
        },
      };
    },
    getSnapshot<Value>(request: AssetRequest<Value>): AssetSnapshot<Value> {
      // Only reads: it starts no load and does not count as an access for eviction.
      return (entries.get(keyOf(request))?.snapshot ?? QUEUED) as AssetSnapshot<Value>;
    },
    /** While a kind is held none of it loads; what was under way goes back into the queue. */
    hold(kind: AssetKind, holds: boolean) {
      if (holds) held.add(kind);
      else held.delete(kind);
      for (const entry of withStatus('loading')) {
        if (!held.has(entry.request.kind)) continue;
        entry.running!.abort();
        // No longer loading, the entry gives up its slot at once, even if the aborted load takes a
        // while to stop.
        become(entry, QUEUED);
      }
      pump();
    },
    // Hiding only keeps new loads from starting; those under way run on.
    setHidden(hidden: boolean) {
      isHidden = hidden;
      pump();
    },
    getDiagnostics() {
      const cached = (partition: string) => withStatus('ready').filter((entry) => partitionOf(entry) === partition);
      const bytes = (some: Entry[]) => some.reduce((sum, { loaded }) => sum + loaded!.weight, 0);
      const activeByKind = { video: 0, composition: 0, waveform: 0, beats: 0 };
      for (const { request } of withStatus('loading')) activeByKind[request.kind] += 1;
      return {
        queued: withStatus('queued').length,
        active: withStatus('loading').length,
        failed: withStatus('error').length,
        leases: [...entries.values()].reduce((sum, { leases }) => sum + leases.size, 0),
        cacheEntries: cached('pictures').length,
        cacheBytes: bytes(cached('pictures')),
        waveformCacheEntries: cached('waveforms').length,
        waveformCacheBytes: bytes(cached('waveforms')),
        activeByKind,
      };
    },
  };
}

/**
 * A failing `dispose` is only logged, so that an eviction can go on with the entries after it.
 */
function dispose(loaded: Loaded<unknown> | undefined) {
  try {
    loaded?.dispose?.();
  } catch (failure) {
    console.warn('[assets]', failure);
  }
}
