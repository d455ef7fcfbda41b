/*
 * Offers an agent four tools around the graphics of a podcast cut: read the list, replace it, and
 * look for catalog items or Moments that a graphic can name as its source. Reading and writing go
 * through the `graphics` part, which gets the project of the call, so nothing is remembered here
 * between calls. The limits in the teaching text and the accepted kinds and registers come from
 * the shared data tables. An agent usually reads first, since the ids, the register and the people
 * it needs are in that answer. The two searches give an empty list when their source fails, while
 * reading and writing let a failure through.
 */
import { creditOf } from '@vantora/podcast/graphics/credits.ts';
import { isMomentId } from '@vantora/podcast/graphics/checkGraphics.ts';
import type { GraphicItem } from '@vantora/podcast/graphics/graphicsParts.ts';
import type { Graphics } from '@vantora/podcast/graphics/graphicsWork.ts';
import { vettedItems } from '@vantora/podcast/graphics/vettedItems.data.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import {
  type GraphicKind,
  graphicKinds,
  type GraphicRegister,
  graphicRegisters,
  listItems,
} from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { z } from 'zod';
import { writesFor } from '../callWrites.ts';
import { type Tool, tool } from '../tool.ts';

/**
 * What the tools need from outside. A rejection of `catalog` or `moments` is caught where the
 * tools use them; one of `view` or `write` reaches the caller.
 */
export interface GraphicsToolParts {
  graphics: Pick<Graphics, 'view' | 'write'> & {
    catalog: () => Promise<GraphicItem[]>;
    moments: () => Promise<Moment[]>;
  };
  /**
   * Not used directly here: it is joined with the call by `writesFor` when a list is written.
   */
  writes: Pick<ProjectWrites, 'change'>;
}

/**
 * Caps the answer of the Moments search and is quoted in what that tool teaches, so both change
 * together.
 */
const mostMoments = 12;
/**
 * `z.enum` wants a tuple with at least one entry, and `Object.keys` only promises `string[]`,
 * hence the cast. It holds as long as the table has a kind. A kind added to the table is accepted
 * by the schemas without a change here.
 */
const kinds = Object.keys(graphicKinds) as [GraphicKind, ...GraphicKind[]];
const registers = Object.keys(graphicRegisters) as [GraphicRegister, ...GraphicRegister[]];

/**
 * A string property for the schema that the agent is shown. `z.unknown()` lets every value pass,
 * so the shape, required fields and enum below guide the agent but reject nothing before
 * `graphics.write`.
 */
const text = (description: string) => ({ type: 'string', description });
/** What is wrong with a graphic is told by the check of the whole list, in words that say what to do. */
const graphic = z.unknown().meta({
  type: 'object',
  required: ['id', 'kind', 'said', 'source'],
  properties: {
    id: text('Short and your own, as "name-ada"; keep it when you write the list again.'),
    kind: { enum: kinds },
    said: text(
      'The words of the cut that it belongs to, exactly as podcast.readEpisodeTranscript has them. It comes in with the first and leaves after the last.',
    ),
    at: { type: 'number', description: 'An episode second near them, where they are said more than once.' },
    from: text('In place of `said`: the first word’s id, as podcast.readGraphics gives it.'),
    to: text('In place of `said`: the last word’s id.'),
    text: text('The words it shows.'),
    label: text('A second line: the role under a name, what a figure counts, who is quoted, a chapter’s number.'),
    items: { type: 'array', items: { type: 'string' }, description: 'The lines of a list.' },
    figures: {
      type: 'array',
      items: { type: 'object', properties: { label: { type: 'string' }, value: { type: 'number' } } },
      description: 'The bars of a chart.',
    },
    source: {
      type: 'object',
      description:
        'Exactly one of: {"drawn":{}} (the app draws it), {"catalog":{"item":"…","vars":{…}}}, {"moment":{"id":"…"}}, {"picture":{"path":"assets/…"}} or {"picture":{"wanted":"what it shows"}} for a broll, {"matte":{}} for a behind, {"custom":{"file":"compositions/graphics/ID.html","moment":"ID"}}.',
    },
    why: text('In a few words, why it helps the viewer.'),
  },
});

/**
 * The word limits of a kind as they stand in a sentence: a table entry with `words` of [2, 6]
 * gives " (2 to 6 words)". A kind without `words` gives an empty string, so the sentence still
 * reads well. The leading space belongs to the result, because the callers put it directly behind
 * the name.
 */
const rangeOf = (kind: GraphicKind) => {
  const facts = graphicKinds[kind];
  return 'words' in facts ? ` (${facts.words[0]} to ${facts.words[1]} words)` : '';
};

/**
 * Put together once, when the module loads. The numbers come from the tables, but the kinds are
 * named by hand: a new one would enter the schema's enum and still need its words here.
 */
const writing = `Propose the graphics of the cut: the whole list, each time. They are drawn into the film and shown to the person on the storyboard, who approves and builds them; never say that they are final. Few and useful: what a viewer would note down, who speaks when they first speak, no decoration. Kinds: name (its text is a name from Who's who, said or not; label = role), title${rangeOf('title')}, figure${rangeOf('figure')}, quote${rangeOf('quote')}, list (${listItems.fewest} to ${listItems.most} items of up to ${listItems.words} words), chart (figures that are said), chapter${rangeOf('chapter')}, behind (large words behind the person${rangeOf('behind')}; only in a still shot of one person), broll (a picture; text says what it shows). All but name, chapter and broll show only words and numbers that are said between the words they belong to. Leave the place free until the one before has gone. When anything is wrong nothing is written, and \`problems\` says what to change. Graphics that you leave out are gone; those the person removed stay removed.`;

/** What stands over a cut, as agents read and propose it. */
export function buildGraphicsTools({ graphics, writes }: GraphicsToolParts): Tool[] {
  return [
    tool({
      name: 'podcast.readGraphics',
      teaches:
        "The cut's graphics as a list: each with its words, the episode seconds it is on screen (`start`, `end`; null when its words are not in the cut), its `status`, `removed` and `frame`, the storyboard frame number a comment names as 'Frame NN'. Also the list's `stage`, the `register` it moves in, the cut's `palette`, the `look` it is drawn in, the `people` Who's who names and the cut's `duration`. Changes no graphic.",
      isAlwaysNeeded: true,
      input: {},
      use: async (_input, { project }) => {
        // Takes three fields out of the view before the agent sees it; the underscore names exist
        // only to drop them. Everything else passes, so a field added to the view reaches agents
        // unless it is named here as well.
        const { saved: _, settled: __, toCut: ___, ...view } = await graphics.view(project, { measure: true });
        return view;
      },
    }),
    tool({
      name: 'podcast.writeGraphics',
      teaches: writing,
      isAlwaysNeeded: true,
      looksOnly: false,
      input: {
        items: z.array(graphic).describe('All graphics, in any order.'),
        register: z.enum(registers).optional().describe('The pace they move in; left out, the footage itself decides.'),
        accent: z.string().optional().describe('Only when the person asked for a colour: "#e5a93b".'),
      },
      // The items arrive as the agent sent them, unchecked, and `graphics.write` has to judge
      // them. Its answer goes back unchanged.
      use: (input, call) => graphics.write(call.project, input, writesFor(call, writes)),
    }),
    tool({
      name: 'podcast.findGraphicItems',
      teaches:
        "The catalog items vetted to be a graphic of this kind in this register, to name as a graphic's catalog source: its `item`, `title`, the `vars` it takes and a `still` of it. Changes nothing.",
      isAlwaysNeeded: true,
      input: {
        kind: z.enum(kinds).describe('The kind of graphic.'),
        register: z.enum(registers).describe("The list's register, from podcast.readGraphics."),
      },
      async use({ kind, register }) {
        // An item fits when its vetted entry names both the kind and the register. The lookup is
        // asserted, not tested, so each item that `catalog` yields needs an entry in
        // `vettedItems`.
        const fits = ({ item }: GraphicItem) =>
          vettedItems[item]!.kinds.includes(kind) && vettedItems[item]!.registers.includes(register);
        // The catch stands before the filter and covers the catalog alone: an unreachable catalog
        // reads as no items, while an error in `fits` still comes out.
        const items = (await graphics.catalog().catch(() => [])).filter(fits);
        // Picks four fields by name, so whatever else a catalog item carries stays out of the
        // answer.
        return { items: items.map(({ item, still, title, vars }) => ({ item, title, vars, still })) };
      },
    }),
    tool({
      name: 'podcast.findMoments',
      teaches: `Moments are short clips from real videos whose idea a graphic can borrow. Answers up to ${mostMoments} with \`id\`, \`name\`, \`mechanic\`, \`role\`, a \`still\` and the \`credit\` to give. Changes nothing.`,
      isAlwaysNeeded: true,
      input: {
        mechanic: z.string().optional().describe('A word of how it moves, as "count" or "split".'),
        role: z.string().optional().describe('What it does in its film, as "title", "number" or "quote".'),
      },
      // A failed list becomes an empty one, which `findMoments` answers with a note instead of an
      // error.
      use: async ({ mechanic, role }) => findMoments(await graphics.moments().catch(() => []), { mechanic, role }),
    }),
  ];
}

/**
 * Narrows the list by id, role and mechanic, then cuts it to the limit. Each way to an empty
 * answer has its own note, so that the agent knows whether to ask differently or to go without a
 * Moment.
 */
function findMoments(
  all: readonly Moment[],
  { mechanic, role }: { mechanic?: string | undefined; role?: string | undefined },
) {
  // Tested before the filters, since afterwards an empty result could no longer be told from a
  // list that never came.
  if (!all.length) {
    const note = 'The Moments list could not be reached just now, so none is offered; draw it or use a catalog item.';
    return { moments: [], note };
  }
  // The mechanic is compared in lower case and as a part of the word: "Count" finds "count-up".
  // The role must match exactly, capitals included. Left out or empty, either one filters nothing.
  const wanted = mechanic?.toLowerCase() ?? '';
  // The cut comes last, so the limit counts only Moments that match: with 30 in the list and 15
  // matching, 12 are given. A Moment without a mechanic drops out as soon as one is asked for.
  const found = all
    .filter((moment) => isMomentId(moment.id))
    .filter((moment) => !role || moment.role === role)
    .filter((moment) => !wanted || moment.mechanic?.toLowerCase().includes(wanted))
    .slice(0, mostMoments);
  if (!found.length) return { moments: [], note: 'No Moment has that mechanic and role; ask with fewer words.' };
  const moments = found.map((moment) => {
    // Renamed because `mechanic` and `role` already hold the wishes of the caller in this scope.
    const { id, mechanic: moves, name, role: does, still } = moment;
    // `null` keeps the `credit` key in the answer when there is none to give; `undefined` would
    // vanish in JSON.
    return { id, name, mechanic: moves, role: does, still, credit: creditOf(moment) ?? null };
  });
  return { moments };
}
