import type { GraphicsBuild, GraphicsBuilt, GraphicsView } from '../../../podcast/graphics.ts';
import type { PodcastAnswer } from '../../../podcast/podcastStatus.ts';
import type { Folder } from '../../../units.ts';
import { call, event } from '../../entry.ts';

/** Names, lists, figures and pictures over the cut. */
export const podcastGraphicsBridge = {
  'podcast:graphics': call<(project: Folder) => GraphicsView>({ tab: true }),
  /** All graphics, or one. */
  'podcast:build': call<(project: Folder, graphicId?: string) => PodcastAnswer<GraphicsBuilt>>({ tab: true }),
  /** Null: it has ended. */
  'podcast:graphicsBuild': event<{ projectPath: Folder; progress: GraphicsBuild | null }>({ tab: true }),
  'podcast:chooseGraphicPicture': call<(project: Folder, graphicId: string) => PodcastAnswer<{ cancelled?: true }>>(),
  'podcast:setGraphicRemoved': call<(project: Folder, graphicId: string, removed: boolean) => PodcastAnswer>({
    tab: true,
  }),
  'podcast:settleGraphics': call<(project: Folder, as: 'skipped' | 'done') => PodcastAnswer>({ tab: true }),
};
