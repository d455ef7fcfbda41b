import type { CaptionLook, WebsiteLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';

/** A font with its colours, for words that stand in the picture. */
export interface PickedLook {
  id: string;
  name: string;
  family: string;
  color: string;
  swatch: string[];
  /** What its tile is painted with. */
  ground: string;
  /** Of a website's look. */
  site?: Pick<WebsiteLook, 'domain' | 'fonts' | 'colors' | 'note'>;
}

export interface CustomLook {
  family: string;
  color: string;
}

export type LookChoice = { kind: 'look'; look: PickedLook } | ({ kind: 'custom' } & CustomLook);

/** The look's own surroundings, by its id. */
const grounds: Record<string, string> = {
  editorial: '#7b6a5f',
  bold: '#e9552d',
  poster: '#1c1a18',
  marker: '#5b5245',
  soft: '#e6cfdb',
  tech: '#17323b',
  neon: '#2a1440',
  clean: '#5c6670',
};

export const isOfWebsite = ({ tags }: CaptionLook): boolean => tags.includes('website');

/** Where a look has no surroundings of its own. */
const plainGround = '#1d3b53';

export function pickedLook(known: CaptionLook): PickedLook {
  const { id, looks, own, title } = known;
  const ground = grounds[id] ?? plainGround;
  const swatch = [...new Set([own.highlight, ground])];
  const look = { id, name: title, family: own.font, color: own.text, ground, swatch };
  if (!isOfWebsite(known)) return look;
  return { ...look, color: own.highlight, site: { domain: title, fonts: [own.font], colors: [], note: looks } };
}

export function websiteLook({ accent, colors, domain, family, fonts, note }: WebsiteLook): PickedLook {
  return {
    ...{ id: `site-${domain}`, name: domain, family, color: accent, ground: plainGround },
    ...{ swatch: [...new Set([accent, ...colors])], site: { domain, fonts, colors, note } },
  };
}
