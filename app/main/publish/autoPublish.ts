import { createGrants, type PostGrant } from '@vantora/publish/grants.ts';
import { orFailure } from '@vantora/publish/publishClient.ts';
import { checkFields, type PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import {
  isPublishFailure,
  type PublishFailure,
  type PublishProgress,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { stat } from 'node:fs/promises';
import type { Host } from '../host.ts';
import { sharingOf } from '../sharing/sharingService.ts';
import { publishOf } from './publishService.ts';

const refused = (error_code: string): PublishFailure => ({ error_code, status: 0 });

interface AutoPublishParts {
  /** Why the app does not answer for what is in a project. */
  refusal: (project: Folder) => Promise<'clip_changed' | 'film_loaded' | null>;
  /** Whether a clip may go out though somebody else's film was opened since it was made. */
  ask: (title: string) => Promise<boolean>;
}

/** Posts to YouTube within what the person has granted, without a question for each. */
export function createAutoPublish(host: Host, { ask, refusal }: AutoPublishParts) {
  const service = publishOf(host);
  const { nameOf, sourceOf } = sharingOf(host);
  const isOn = async () => host.joints.ask('account') !== undefined && (await flagOn('desktop-youtube-publish'));

  /** Its key changes also where another program writes over the film. */
  async function exportOf(project: Folder) {
    const { key, ready } = await sourceOf(project);
    if (!ready) return undefined;
    const { mtimeMs, size } = await stat(ready.file);
    return { film: ready, key: `${key} ${mtimeMs}:${size}` };
  }
  const grants = createGrants({ exportOf });

  async function mayGoOut(project: Folder, title: string): Promise<'clip_changed' | 'film_loaded' | null> {
    const found = await refusal(project);
    if (found !== 'film_loaded') return found;
    if (!(await ask(title))) return found;
    return (await refusal(project)) === 'clip_changed' ? 'clip_changed' : null;
  }

  /** The channel that it would go to; nothing without one. */
  async function channel(): Promise<string | undefined> {
    const found = (await isOn()) ? await service.space().catch(() => undefined) : undefined;
    const told = await found?.client.connection('youtube').catch(() => undefined);
    return told?.connected ? told.identity?.display_name : undefined;
  }

  return {
    isOn,
    mint: grants.mint,
    revoke: grants.revoke,
    exportKey: async (project: Folder) => (await exportOf(project))?.key,
    allow: async (grant: PostGrant, project: Folder, file: string, key?: string): Promise<boolean | 'clip_changed'> =>
      (await refusal(project)) === 'clip_changed' ? 'clip_changed' : grants.allow(grant, project, file, key),

    channel,

    /** `hear` gets each change of the post, the last one when it has ended. */
    async publish(
      grant: PostGrant,
      project: Folder,
      form: PublishForm,
      hear: (progress: PublishProgress) => void,
    ): Promise<PublishFailure | { ok: true }> {
      if (!(await isOn())) return refused('auto_publish_off');
      const why = await mayGoOut(project, form.title);
      if (why) return refused(why);
      const owner = await service.owner();
      // The person may have thought about it for long.
      if (!(await isOn())) return refused('auto_publish_off');
      if (owner === undefined) return refused('login_required');
      const fields = checkFields('youtube', form);
      if (isPublishFailure(fields)) return fields;
      const title = await nameOf(project);
      const { covers } = await service.features();
      // The person has agreed to one channel, and may have connected another since.
      const to = await channel();
      if (to !== grant.channelTitle) return refused(to === undefined ? 'not_connected' : 'auto_publish_not_granted');
      if (service.runs.current(project)) return refused('already_publishing');
      const taken = await grants.take(grant, project);
      if ('refusal' in taken) return refused(taken.refusal);
      let runId: string | undefined;
      const stop = service.onProgress((progress) => {
        if (progress.runId !== runId) return;
        hear(progress);
        if (progress.stage !== 'done' && progress.stage !== 'failed') return;
        stop();
        taken.over();
      });
      const checked = {
        ...fields,
        ...(covers && form.thumbnail_at_seconds !== undefined && { thumbnail_at_seconds: form.thumbnail_at_seconds }),
      };
      const post = { project, projectPath: project, title, platform: 'youtube', form: checked, owner } as const;
      const started = await orFailure((async () => service.start({ ...post, film: taken.film }))());
      if (!isPublishFailure(started)) {
        ({ runId } = started);
        return { ok: true };
      }
      stop();
      taken.over();
      return started;
    },
    cancel: service.runs.cancel,
  };
}
