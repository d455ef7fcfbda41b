import { useEffect, useState } from 'react';

export type MakerPages = NonNullable<Awaited<ReturnType<typeof desktop.account.pages>>>;

/** Where the maker's site takes money and gives keys; nothing until that is known. */
export function useMakerPages(): MakerPages | undefined {
  const [pages, setPages] = useState<MakerPages>();
  useEffect(() => {
    desktop.account.pages().then((read) => setPages(read ?? undefined), console.warn);
  }, []);
  return pages;
}
