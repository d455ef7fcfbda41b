/*
 * Builds, once per app, what agents use to work with brand kits: the parts for changing them, and
 * an assistant that answers questions about them. Both work through the client of the brand
 * service. An answer of kind 'card' is a proposal that changes nothing until its `keep` is called,
 * and what is kept ends in `kits.changed`, which tells the pages and brings the kit to this disk.
 */
import { createGoogleFontAdder } from '@vantora/brands/files/googleFont.ts';
import { createKitFileAdder } from '@vantora/brands/files/kitFileAdder.ts';
import { createGuide } from '@vantora/brands/guide/askGuide.ts';
import { kitView } from '@vantora/brands/kitView.ts';
import { pickKit } from '@vantora/brands/projectKits.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { KitAssistant } from '@vantora/tools/families/kitTools.ts';
import type { AgentKitParts } from '@vantora/tools/kits/agentKits.ts';
import { projectFontsOf } from '../fonts/projectFonts.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { brandsOf } from './brandService.ts';

/** What agents do with the person's brand kits; each change has been agreed to. */
export const agentKitsOf = oncePerApp((host: Host) => {
  const { client, person, warm } = brandsOf(host);
  // Agents get an adder of their own with `heldRevision`; the one in the brand service is made
  // without it.
  const adder = createKitFileAdder({ person, heldRevision: true });
  const fetchFont = projectFontsOf(host).googleWeight;
  const guide = createGuide({ call: client.call, origin: async () => (await person.access())?.snipfoldApi });
  const kits: AgentKitParts = {
    client,
    adder,
    addGoogleFont: createGoogleFontAdder({ addFont: adder.addFont, fetchFont }),
    async use(project, kitId) {
      await pickKit(project, kitId);
      host.emit('brandKits:changed', { kitId });
    },
    async changed(kit) {
      // The pages are told before the files are fetched, so they need not wait for them. Without a
      // kit the event names none.
      host.emit('brandKits:changed', kit ? { kitId: kit.brand_kit_id } : {});
      // The change is made, whatever becomes of the copies on this disk.
      if (kit) await warm(kit).catch((failure: unknown) => noteError(failure, 'warmBrandKit'));
    },
  };

  const assistant: KitAssistant = async (question, signal) => {
    const answer = await guide.ask(question, signal);
    switch (answer?.kind) {
      case 'words':
        return answer;
      case 'refused':
      case 'quiet':
        return { kind: answer.kind };
      case 'unmatched':
        return { kind: 'no-kit' };
      case 'card': {
        const { kitId: id, kitName: name, proposalId, summary } = answer.card;
        return {
          ...{ kind: 'card', summary, kit: { id, name } },
          async keep() {
            const { outcome, target } = await guide.keep(proposalId);
            const applied = outcome === 'applied';
            // If reading fails after the change was applied, the answer still says applied: it
            // just lacks the context, and the event names no kit. An outcome other than 'applied'
            // skips the reading.
            const kit = applied ? await client.read(id).catch(() => undefined) : undefined;
            await kits.changed(kit);
            const note = applied ? `${name} has the change now.` : `Nothing was changed in ${name}. Ask Zibbo again.`;
            return { applied, note, ...(target && { target }), ...(kit && { context: kitView(kit) }) };
          },
        };
      }
      // A missing answer lands here as well, because its kind is then undefined.
      default:
        return { kind: 'other' };
    }
  };
  return { kits, assistant };
});
