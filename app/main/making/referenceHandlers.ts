/*
 * Has a model read a reference video, or brings one of the currently offered examples into a
 * project. Reading takes a local file or a web address, checks it, asks for consent and only then
 * calls the shared reader. Importing checks the project, looks the example up by id and leaves the
 * copying to `importExample`. Both use the service's address as the account gives it at that
 * moment.
 */
import { importExample } from '@vantora/making/references/importExample.ts';
import { createReferenceReader } from '@vantora/making/references/readReference.ts';
import { trustedLink } from '@vantora/making/withDownload.ts';
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { followedFiles } from './followedFiles.ts';
import { readReferencePath } from './linkHandlers.ts';
import { paidWishes } from './paidWishes.ts';

/** What a new film follows: read by a model, or brought in from the examples that the services show just now. */
export function buildReferenceHandlers(
  host: Host,
): Pick<Handlers<typeof assetsBridge>, 'assets:analyzeReference' | 'assets:importViralReference'> {
  const { cleanup, joints, paths } = host;
  // Asked anew at each call, so it follows signing in and out; undefined without an account.
  const serviceAddress = async () => (await joints.ask('account')?.access())?.address;
  const stop = new AbortController();
  // The reader gets this one signal for all its work, so cleaning up ends every reading.
  cleanup.add(() => stop.abort());
  const read = createReferenceReader({
    ...{ serviceAddress, records: paths.data, signal: stop.signal },
    // A function, so that the account is looked for when a payer is needed and not when the
    // handlers are built.
    payer: () => (joints.ask('account') ? payingOf(host).payer : undefined),
  });
  const wishFor = paidWishes(host);

  // `trustedLink` judges the address with the service's own at hand. The reader gets the link it
  // returns, not the text that the page sent.
  async function hosted(address: string) {
    const link = trustedLink(address, await serviceAddress());
    if (!link) throw new Refusal('This video’s address is not a secure one.');
    return { url: link.href };
  }

  return {
    async 'assets:analyzeReference'(event, asked) {
      // Only a literal true asks for a new reading.
      const again = asked.again === true;
      // Settled before consent, so nobody is asked to pay for a file or an address that is
      // refused.
      const source = 'path' in asked ? { file: readReferencePath(host, asked.path, event) } : await hosted(asked.url);
      // It belongs to no project yet, so nobody else's work is in it.
      const wish = { ...wishFor(paths.data, event.sender, 'read a reference video'), isReceived: async () => false };
      return payingOf(host).consent.with(wish, async () => read(source, again));
    },
    async 'assets:importViralReference'({ signal }, path, id) {
      const project = await projectsOf(host).open.check(path);
      // The offered examples are asked for at this moment. An id that is no longer among them
      // leaves `offered` undefined, and `importExample` is called with that.
      const offered = joints
        .ask('referenceExamples')?.()
        .find((one) => one.id === id);
      const recordReceived = studioOf(host).received.record;
      return importExample(project, offered, { ...followedFiles(host, signal), recordReceived, serviceAddress });
    },
  };
}
