/** Screen pixels that a tab takes besides its letters, for each of them, and at the most. */
const TAB = { frame: 38, letter: 6.5, most: 192 };
const MORE = 72;

/** Splits the tabs into those that fit and those for the menu. The shown one is always in sight. */
export function fitTabs<Tab extends { id: string; label: string }>(
  tabs: readonly Tab[],
  room: number,
  shown: string,
): [inSight: Tab[], rest: Tab[]] {
  const widthOf = ({ label }: Tab) => Math.min(TAB.most, TAB.frame + label.length * TAB.letter);
  const sum = (some: readonly Tab[]) => some.reduce((width, tab) => width + widthOf(tab), 0);
  if (sum(tabs) <= room) return [[...tabs], []];
  const inSight = tabs.filter(({ id }) => id === shown);
  for (const tab of tabs) {
    if (tab.id !== shown && sum([...inSight, tab]) <= room - MORE) inSight.push(tab);
  }
  return [tabs.filter((tab) => inSight.includes(tab)), tabs.filter((tab) => !inSight.includes(tab))];
}
