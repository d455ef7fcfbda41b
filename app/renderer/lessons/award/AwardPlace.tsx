/*
 * Renders the ceremonies, which sit behind an import of their own, only while an award is waiting.
 */
import { later } from '../../frame/screens/later.tsx';
import { useCeremonies } from './ceremonyQueue.ts';

const AwardCeremonies = later(async () => (await import('./AwardCeremonies.tsx')).AwardCeremonies);

export const AwardPlace = () => useCeremonies(({ queue }) => queue.length > 0) && <AwardCeremonies />;
