import { accountNow } from '../../account/accountStore.ts';
import { findPayer } from '../../account/whoPays.ts';
import type { ChatHost } from '../../frame/hosts/hosts.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { track } from '../../frame/reports.ts';
import { useStart } from '../start/startStore.ts';

/** Leads from anywhere to the sheet on which a film that follows another one begins. */
export const referenceVideos: ChatHost['referenceVideos'] = {
  async canGoAhead() {
    // Without the maker's services nobody pays, and what needs none works.
    if (accountNow() === null) return true;
    const payer = await findPayer('omniRef').catch(() => undefined);
    return !payer || 'payer' in payer;
  },
  open(start, surface) {
    if (surface) track(`reference_video_opened:${surface}`);
    useStart.setState({ way: 'reference' });
    void navigateTo({ kind: 'home' });
    void import('./setupStore.ts').then(({ beginWith }) => beginWith(start));
  },
};
