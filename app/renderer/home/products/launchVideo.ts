import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { looksLikeSite } from '../../composer/references/brandSite.ts';
import { everyToken, readPillToken, typedWords, writePillToken } from '../../composer/references/promptReference.ts';
import { SITE_SLOT } from '../../composer/slots/slots.data.ts';

type Role = 'motion' | 'video' | 'picture' | 'sound' | 'more';

/** What a launch video is made with, in the order in which it is named. */
const roles: Record<Role, (things: string) => string> = {
  motion: (things) => `the motion of ${things}`,
  video: (things) => `my footage ${things}`,
  picture: (things) => `my pictures ${things}`,
  sound: (things) => `the sound of ${things}`,
  more: (things) => `what is in ${things}`,
};

interface LaunchVideo {
  /** Pills of the things for each role. */
  material: Partial<Record<Role, readonly string[]>>;
  brand: { from: 'idea'; idea: string } | { from: 'none' } | { from: 'site'; address: string };
  /** The name of the brand kit that was chosen. */
  kit?: string | undefined;
}

/** The request for a film that presents something. A blank ends it, for words that follow. */
function launchVideoPrompt({ brand, kit, material }: LaunchVideo): string {
  const parts = (Object.keys(roles) as Role[])
    .filter((role) => material[role]?.length)
    .map((role) => roles[role](material[role]!.join(' ')));
  const last = parts.pop();
  const opening = `Create a launch video with ${[parts.join(', '), last].filter(Boolean).join(' and ')}.`;
  const inKit = kit ? ` in the ${kit} brand kit's fonts, colors and logo` : '';
  if (brand.from === 'idea') return `${opening} Make it about ${brand.idea}${inKit} and build a cohesive storyline. `;
  if (brand.from === 'none') {
    return `${opening} ${kit ? `Make it${inKit} and build` : 'Build'} a cohesive storyline. `;
  }
  const site = writePillToken({ t: 'slot', key: SITE_SLOT, label: 'Website', kind: 'link', v: brand.address });
  return `${opening} Capture the brand fonts and assets from ${site} and build a cohesive storyline. `;
}

const rolesOfKinds: Record<string, 'video' | 'picture' | 'sound'> = {
  video: 'video',
  image: 'picture',
  audio: 'sound',
};

/** The same of all that stands in a prompt: its words are the idea, or name the site. */
export function launchRequest(words: string, motion: PromptReference, kit?: string): string {
  const idea = typedWords(words).replace(/[\s.!…]+$/u, '');
  const material: Record<'video' | 'picture' | 'sound' | 'more', string[]> = {
    video: [],
    picture: [],
    sound: [],
    more: [],
  };
  for (const token of new Set(words.match(everyToken))) {
    const reference = readPillToken(token);
    const kind = reference?.t === 'file' || reference?.t === 'library' ? reference.kind : '';
    material[rolesOfKinds[kind] ?? 'more'].push(token);
  }
  return launchVideoPrompt({
    material: { motion: [writePillToken(motion)], ...material },
    kit,
    brand: !idea ? { from: 'none' } : looksLikeSite(idea) ? { from: 'site', address: idea } : { from: 'idea', idea },
  });
}
