/*
 * Answers with the state of each feature flag known to the app, starting from its default. A flag
 * is on if its default is, if it has a payload here, or if its name matches the pattern for
 * features served here.
 */
import { flagDefaults } from '@vantora/studio-contracts/flags/flagDefaults.data.ts';
import { launchBanners } from '../banners.data.ts';
import { referencePayload } from '../references.data.ts';
import type { House } from '../house.ts';

/** What is off only because it needs these services is on as soon as they answer. */
const servedHere =
  /^desktop-(cloud-render|publish-|(?:social|youtube)-publish|inspirations|old-link-off|creative-dna|orrery|omni-ref|quor|voice-mirror|taste-feed|zentrik-fonts)/;

export function install({ app }: House): void {
  app.post('/flags', (context) => {
    const library = new URL('/library/', context.req.url).href;
    const payloads: Record<string, unknown> = {
      'desktop-launch-banner': launchBanners(library),
      'desktop-omni-ref': referencePayload(library),
    };
    // Only names among the defaults get an entry, so a payload under any other name would not be
    // sent. Flags without a payload carry null.
    const flags = Object.entries(flagDefaults).map(([name, on]) => [
      name,
      {
        key: name,
        enabled: on || name in payloads || servedHere.test(name),
        metadata: { payload: payloads[name] ?? null },
      },
    ]);
    return context.json({ flags: Object.fromEntries(flags) });
  });
}
