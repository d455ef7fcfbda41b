import { track } from '@vantora/system/reports/track.ts';

/** Pictures of cards are extras: the reports tell how they fare, and no sync fails with them. */
export async function observePreview<Result>(operation: string, step: () => Promise<Result>): Promise<Result> {
  const begunAt = performance.now();
  const tell = (outcome: 'success' | 'missing' | 'failed') => {
    const record = { operation, outcome, duration_ms: Math.round(performance.now() - begunAt) };
    track('desktop_sync_preview', record);
    return record;
  };
  try {
    const result = await step();
    tell(result === null ? 'missing' : 'success');
    return result;
  } catch (failure) {
    console.warn('[sync] preview optional preview failed', tell('failed'));
    throw failure;
  }
}
