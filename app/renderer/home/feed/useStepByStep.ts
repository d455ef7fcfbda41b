import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { track } from '../../frame/reports.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';

/** Leads to the lessons; nothing where the app has none. */
export function useStepByStep() {
  const { homePages } = useAppParts();
  if (!homePages.academy) return undefined;
  return (from: 'feed' | 'banner') => {
    track(`step_by_step_opened:${from}`);
    void navigateTo({ kind: 'academy' });
  };
}
