import { readRows } from '@vantora/podcast/episode/readEpisode.ts';
import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import type { ToolCall, ToolFamily } from '../tool.ts';
import { buildGraphicsTools, type GraphicsToolParts } from './graphicsTools.ts';

const aboutGraphics =
  'Graphics over this episode (names, figures, quotes, lists, pictures) go through podcast.writeGraphics, never by hand into the film: read podcast.readGraphics and the transcript first, propose a whole list, and let the person approve it on the storyboard. A Moment that was approved is made by you: read its folder in .vantora/refs/moments, write compositions/graphics/ID.html with its root in a <template>, name it as the graphic’s custom source with the Moment’s id, and write the list again.';

/** Offered while the project has an episode, and what the tools are for is switched on. */
const withEpisode =
  (...flags: FlagName[]) =>
  async ({ project }: Pick<ToolCall, 'project'>) => {
    const areOn = await Promise.all(['desktop-podcast' as const, ...flags].map((flag) => flagOn(flag)));
    return areOn.every(Boolean) && (await readRows(project)) !== undefined;
  };

/** Talks that were cut into an episode. */
export const buildPodcastFamilies = (parts: GraphicsToolParts): ToolFamily[] => [
  { isOffered: withEpisode('desktop-footage-graphics'), about: aboutGraphics, tools: buildGraphicsTools(parts) },
];
