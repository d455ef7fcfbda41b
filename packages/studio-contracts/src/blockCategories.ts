/** Where a block of the catalogue is listed, by its tags. The first that fits counts. */
const TAGS = {
  captions: ['captions', 'caption-style'],
  'code-animation': ['code-animation'],
  transitions: ['transition'],
  social: ['social', 'overlay'],
  data: ['data', 'chart', 'map'],
  vfx: ['html-in-canvas', 'webgl', 'shader'],
  'text-effects': ['text-effect'],
  effects: ['effect', 'grain', 'vignette'],
};

/**
 * "scenes" has no tags of its own: it takes whatever fits nowhere else.
 */
export type BlockCategory = 'scenes' | keyof typeof TAGS;

/** In the catalogue's order. */
export const blockCategories = ['scenes', ...Object.keys(TAGS)] as BlockCategory[];

export function blockCategoryOf(tags: readonly string[] = []): BlockCategory {
  // The order of `TAGS` decides, not that of the block's tags: one with "shader" and "overlay" is
  // "social", which comes before "vfx".
  const found = Object.entries(TAGS).find(([, own]) => own.some((tag) => tags.includes(tag)));
  return (found?.[0] as BlockCategory | undefined) ?? 'scenes';
}

export function sortByCategory<Block extends { tags?: readonly string[] }>(blocks: readonly Block[]) {
  // The sort is stable, so blocks of one category keep the order they came in. The input is left
  // unchanged.
  return blocks
    .map((block) => ({ ...block, category: blockCategoryOf(block.tags) }))
    .toSorted((one, other) => blockCategories.indexOf(one.category) - blockCategories.indexOf(other.category));
}
