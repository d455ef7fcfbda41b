/*
 * Reads the service's list of shared projects into cards for the page and a map from project id to
 * card and link. Token and address stay in the map; a card only says whether there is a link.
 */
import type { SharedCard, SharedList } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { z } from 'zod';
import { isWebPage } from './webPage.ts';

const tokenForm = /^[\w-]{16,200}$/;

/**
 * Without a valid id, date or role the item is dropped. Other fields fall back: a title of three
 * spaces is trimmed to nothing and becomes 'Untitled project'.
 */
const item = z.object({
  project_id: z.string().min(1),
  shared_at: z.string(),
  role: z.enum(['viewer', 'commenter', 'editor']),
  title: z.string().trim().min(1).catch('Untitled project'),
  owner_name: z.string().min(1).nullable().catch(null),
  workspace_name: z.string().min(1).nullable().catch(null),
  share_token: z.string().regex(tokenForm).optional().catch(undefined),
  share_url: z.string().optional().catch(undefined),
  poster_url: z.string().nullable().catch(null),
  can_open_in_studio: z.boolean().catch(false),
});
/**
 * Items are unknown here, so a bad one cannot fail the whole list; an answer without an `items`
 * array does throw.
 */
const list = z.object({ items: z.array(z.unknown()), has_more: z.boolean().catch(false) });

interface Shared {
  card: SharedCard;
  /** Stays with the main process: whoever has it can open the project. */
  link: { token: string; url: string } | null;
}

/** What others have shared with the person. An item that the app does not understand is left out. */
export function readShared(
  answer: unknown,
  service: string | undefined,
): { list: SharedList & { at: 'listed' }; links: Map<string, Shared> } {
  const { has_more, items } = list.parse(answer);
  const shared = items.flatMap((one): Shared[] => {
    const read = item.safeParse(one);
    if (!read.success) return [];
    const { data } = read;
    const { share_token: token, share_url: url } = data;
    // Both parts or none: a token of 15 characters is read as undefined, and the card gets
    // `linkOn: false`.
    const link = token && url && isWebPage(url, service) ? { token, url } : null;
    return [
      {
        link,
        card: {
          ...{ projectId: data.project_id, title: data.title, role: data.role },
          ...{ ownerName: data.owner_name, workspaceName: data.workspace_name },
          linkOn: link !== null,
          canOpenInStudio: link !== null && data.can_open_in_studio,
          posterUrl: data.poster_url && isWebPage(data.poster_url, service) ? data.poster_url : null,
          sharedAt: data.shared_at,
        },
      },
    ];
  });
  // If an id comes twice, the list shows both cards and the map keeps the later one.
  return {
    list: { at: 'listed', projects: shared.map(({ card }) => card), capped: has_more },
    links: new Map(shared.map((one) => [one.card.projectId, one])),
  };
}
