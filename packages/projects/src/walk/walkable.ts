const limits = { characters: 8 * 1024 * 1024, elements: 20_000 };

/** A budget for markup that is parsed in one go. The answer says whether one more text fits, and counts it if so. */
export function walkable(): (text: string) => boolean {
  const left = { ...limits };
  return (text) => {
    if (text.length > left.characters) return false;
    let elements = 0;
    for (const _tag of text.matchAll(/<[a-z]/gi)) if (++elements > left.elements) return false;
    left.characters -= text.length;
    left.elements -= elements;
    return true;
  };
}
