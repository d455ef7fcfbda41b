import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { startReferenceVideo } from '../../composer/tools/referenceVideoStart.ts';
import { noteError } from '../../frame/reports.ts';
import type { HomePrompt } from '../../frame/screens/appParts.ts';
import { useColumn } from '../column/columnTab.ts';
import { showOnly } from '../feed/narrow/feedFilter.ts';
import type { BannerAction } from './readMessage.ts';

/** Does what a press inside a banner asks for. Most of them put the banner's request into the prompt. */
export async function followBanner(
  { prefill }: LaunchBanner,
  { action, caption }: BannerAction,
  prompt: HomePrompt,
): Promise<void> {
  if (action === 'reference-video') return startReferenceVideo({}, 'banner');
  if (action === 'open-catalog') {
    useColumn.setState({ tab: 'inspiration' });
    return showOnly({ kind: ['Templates'] });
  }
  const look = caption === undefined ? undefined : await wordsForCaptions(caption);
  const text = [prefill?.text, look].filter(Boolean).join(' ');
  if (prefill || text) prompt.prefillBanner({ ability: '', ...prefill, ...(text && { text }) });
}

/** Nothing for a look that the app does not have: the name is a stranger's. */
async function wordsForCaptions(name: string): Promise<string | undefined> {
  try {
    const { entries } = await desktop.captions.library();
    const look = entries.find(({ id, title }) => id === name || title === name);
    return look && `Add captions like “${look.title}”: ${look.looks}`;
  } catch (failure) {
    noteError(failure, 'banner');
    return undefined;
  }
}
