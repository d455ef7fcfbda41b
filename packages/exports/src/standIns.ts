import { addNote, withNote } from './readProgress.ts';
import type { FlattenCameras, RenderJob, RenderParts, StandIn } from './renderJob.ts';

/** Does `render` with the page that suits the export's settings; the film's own pages stay as they are. */
export async function withStandIns(
  job: RenderJob,
  parts: RenderParts,
  render: (options: RenderJob['options']) => Promise<void>,
) {
  const made: StandIn[] = [];
  let { options } = job;
  const take = (standIn: StandIn | undefined) => {
    if (standIn) made.push(standIn);
    if (standIn?.composition) options = { ...options, composition: standIn.composition };
  };
  try {
    const cut = await parts.standIn?.(options);
    if (cut) addNote(job.state, cut.note);
    take(cut);
    take(await flatten(job, options, parts.flattenCameras()));
    await render(options);
  } finally {
    await Promise.allSettled(made.map(({ done }) => done()));
  }
}

/** Only a help to speed: whatever goes wrong with it, the cameras are rendered as they are. */
async function flatten(
  { state, stop: { signal } }: RenderJob,
  options: RenderJob['options'],
  flattenCameras?: FlattenCameras,
) {
  const before = state.stage;
  const onProgress = (done: number, total: number) => {
    state.stage = withNote(`Flattening the cameras${total ? `, ${done} of ${total}` : ''}`, state.note);
  };
  try {
    const flat = await flattenCameras?.(options, { signal, onProgress });
    for (const camera of flat?.missing ?? [])
      addNote(state, `${camera}'s base grade is missing, so its controls alone are applied.`);
    return flat;
  } catch (failure) {
    signal.throwIfAborted();
    addNote(
      state,
      `The cameras could not be flattened (${(failure as Error).message.split('\n')[0]}), so they render as they are.`,
    );
    return undefined;
  } finally {
    state.stage = before;
  }
}
