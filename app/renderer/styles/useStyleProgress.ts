import type { StyleProgress } from '@vantora/studio-contracts/styles/savedStyle.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';

const useLast = create<{ progress: StyleProgress | null }>(() => ({ progress: null }));
let isFollowed = false;

/** From the first who asks, for as long as the page lives. */
function follow() {
  if (isFollowed) return;
  isFollowed = true;
  let isHeard = false;
  desktop.styles.onProgress((progress) => {
    isHeard = true;
    useLast.setState({ progress });
  });
  desktop.styles.running().then(
    (progress) => isHeard || useLast.setState({ progress }),
    (failure: unknown) => noteError(failure, 'styles'),
  );
}

/** The style that is being taken, or was last; the app takes one at a time. */
export function useStyleProgress(): StyleProgress | null {
  useEffect(follow, []);
  return useLast(({ progress }) => progress);
}
