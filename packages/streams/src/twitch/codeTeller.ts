import type { TwitchView } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

/** False when the person did not get to see it. */
export type TellCode = (code: { userCode: string; verificationUri: string }, signal: AbortSignal) => Promise<boolean>;

/** Whoever knows the code could sign in as the person: only their own page gets it. For others it is told beside the page. */
export function createCodeTeller(tell: TellCode) {
  const told = new Set<string>();
  let telling: { code: string; stop: AbortController } | undefined;

  return {
    seen(view: TwitchView, isOwnPage: boolean): TwitchView {
      const code = view.state === 'code' ? view.userCode : undefined;
      if (telling && telling.code !== code) {
        telling.stop.abort();
        telling = undefined;
      }
      if (isOwnPage) return view;
      if (view.state === 'connected') return { state: 'connected' };
      if (view.state !== 'code') return view;
      const { userCode, verificationUri } = view;
      if (userCode && verificationUri && !told.has(userCode)) {
        const stop = new AbortController();
        told.add(userCode);
        telling = { code: userCode, stop };
        tell({ userCode, verificationUri }, stop.signal)
          .catch((failure: unknown) => {
            if (!stop.signal.aborted) noteError(failure, 'twitchCodeBox');
            return false;
          })
          .then((wasSeen) => wasSeen || told.delete(userCode))
          .catch(() => undefined);
      }
      return { state: 'code' };
    },
  };
}
