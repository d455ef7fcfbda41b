import { storedByPath } from '../composer/draft/storedByPath.ts';

interface Declined {
  /** The person has begun something else, or taken an idea: they are offered no more of them. */
  ideas: boolean;
  /** The runs that are not to be kept as plugins, the latest last. */
  keeps: readonly string[];
}

const mostKeeps = 20;

/** What a project's person has said no to stays so: a reload is no reason to ask again. */
export const declinedOffers = storedByPath<Declined>('vna-declined-offers', {
  read: ({ ideas = false, keeps = [] }) => ({ ideas, keeps }),
  write: ({ ideas, keeps }) => (ideas || keeps.length > 0 ? { ideas, keeps: keeps.slice(-mostKeeps) } : undefined),
});
