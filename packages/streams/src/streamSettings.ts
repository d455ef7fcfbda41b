/*
 * Keeps the connect form, the consent to looking at pictures and the counts of approved posts in
 * one JSON file. Reading goes through `stored`, which accepts whatever lies there, and checks each
 * field before it is used. Writers read the file again inside its lock and spread the old content
 * first, so the form and the counts do not erase each other.
 */
import type { StreamSettings } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { overlayChoiceOf } from '@vantora/studio-contracts/streams/overlays.data.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import type { SecretFile } from '@vantora/account/secrets/secretFile.ts';

/** What the person has agreed to about pictures of their stream. It changes with the sentence that tells it. */
const consent = 'four-frames-each-30-s';

/**
 * `read` falls back to these only for `autoRecord` and `templates`.
 */
const defaultSettings: StreamSettings = {
  channel: null,
  autoRecord: true,
  templates: true,
  autoPost: false,
  vision: false,
  overlay: 'auto',
};

/**
 * The values are unknown because the file may hold anything; the types are settled where they are
 * read.
 */
type Stored = Partial<Record<keyof StreamSettings | 'visionBy' | 'autoPostApprovals', unknown>>;

/** The form as it was last connected with. The password of the recording program lies apart, sealed. */
export function createStreamSettings(folder: string, password: SecretFile) {
  const file = join(folder, 'settings.json');
  const stored = async (): Promise<Stored> => {
    const read: unknown = await readJsonOr(file, {}).catch(() => ({}));
    return typeof read === 'object' && read !== null ? read : {};
  };

  return {
    async read(): Promise<StreamSettings & { hasPassword: boolean }> {
      // `vision` counts only if it was agreed to under the present `consent`. When that text
      // changes, an older yes reads as false until the form is saved again.
      const { autoPost, autoRecord, channel, overlay, templates, vision, visionBy } = await stored();
      return {
        channel: typeof channel === 'string' ? channel : null,
        autoRecord: typeof autoRecord === 'boolean' ? autoRecord : defaultSettings.autoRecord,
        templates: typeof templates === 'boolean' ? templates : defaultSettings.templates,
        autoPost: autoPost === true,
        vision: vision === true && visionBy === consent,
        overlay: overlayChoiceOf(overlay),
        hasPassword: Boolean(await password.read()),
      };
    },
    password: password.read,
    /** How many posts the person has looked at and let out, by channel. */
    approvals: {
      count: async (channel: string): Promise<number> => approvalsIn(await stored())[channel] ?? 0,
      async add(channel: string): Promise<void> {
        await withFileLock(file, async () => {
          // Read inside the lock, so that two approvals at once are both counted: 2 becomes 3,
          // then 4.
          const before = await stored();
          const counts = approvalsIn(before);
          const autoPostApprovals = { ...counts, [channel]: (counts[channel] ?? 0) + 1 };
          await writeJson(file, { ...before, autoPostApprovals });
        });
      },
    },
    /** An empty password forgets the saved one; none leaves it. */
    async save(settings: StreamSettings, typed?: string): Promise<void> {
      await withFileLock(file, async () => {
        // The old `visionBy` is taken out and comes back only with `vision`, so no consent
        // outlives its withdrawal. `autoPostApprovals` stays in `before`.
        const { visionBy: _visionBy, ...before } = await stored();
        await writeJson(file, { ...before, ...settings, ...(settings.vision && { visionBy: consent }) });
      });
      if (typed !== undefined) await password.write(typed || null);
    },
  };
}

/**
 * Keeps whole counts above zero: `{ a: 3, b: -1, c: '2' }` gives `{ a: 3 }`, and anything that is
 * no object gives no counts.
 */
function approvalsIn({ autoPostApprovals: counts }: Stored): Record<string, number> {
  const entries = Object.entries(typeof counts === 'object' && counts ? counts : {});
  return Object.fromEntries(entries.filter(([, count]) => Number.isSafeInteger(count) && (count as number) > 0));
}

export type StreamSettingsStore = ReturnType<typeof createStreamSettings>;
