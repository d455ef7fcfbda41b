import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { Idea } from '../../frame/hosts/hosts.ts';

/** What a film can begin from: a piece of somebody's film, or a composition that is ready to be filled. */
export type FeedItem = { moment: Moment; template?: never } | { template: PromptTemplate; moment?: never };

export const itemKey = ({ moment, template }: FeedItem): string =>
  moment ? `moment:${moment.id}` : `template:${template.name}`;

/** Somebody's own recording, cut in a way that can be taken over. */
export const isARoll = ({ role }: Moment): boolean => role === 'a-roll';

/** Width over height. */
export function itemShape({ moment }: FeedItem): number {
  if (moment?.shape) return moment.shape.width / moment.shape.height;
  const isUpright = moment?.formatSkill !== undefined && moment.formatSkill !== 'camera-3d-captions';
  return isUpright ? 9 / 16 : 16 / 9;
}

/** The picture of its card. */
export const posterOf = (item: FeedItem): string | undefined => item.moment?.tile ?? ideaOf(item).still;

/** As it shows when it is opened large. */
export function ideaOf(item: FeedItem): Idea {
  const { moment, template } = item;
  const shown = { key: itemKey(item), shape: itemShape(item) };
  if (!moment) {
    const { poster, section = '', title, video = '' } = template;
    return { ...shown, name: title, details: section, clip: video, still: poster };
  }
  const { clip = '', id, name = id, still, x } = moment;
  return { ...shown, name, details: x ? `@${x.handle}` : '', clip, still };
}
