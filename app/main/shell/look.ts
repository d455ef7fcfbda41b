/*
 * Keeps the chosen look in a file and gives the desktop the theme that belongs to it. Reading
 * comes before applying or choosing, and whoever listens is told once a change is done.
 */
import type { Shell, Theme } from '@vantora/shell/types.ts';
import { CHROMES, DEFAULT_CHROME, type Chrome } from '@vantora/studio-contracts/appearance.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';

const themes: Record<Chrome, Theme> = { system: 'system', paper: 'light', night: 'dark' };

/** The look that the person chose, which the windows have before their page is there. */
export function createLook(file: string, desktop: Pick<Shell['desktop'], 'setTheme'>) {
  const hearers: ((chrome: Chrome) => void)[] = [];

  async function read(): Promise<Chrome> {
    const { chrome } = await readKept(file, {}).catch(() => ({ chrome: undefined }));
    // A missing or unreadable file and a word that is not among the known looks all end in the
    // default.
    return CHROMES.find((one) => one === chrome) ?? DEFAULT_CHROME;
  }
  return {
    read,
    apply: async () => desktop.setTheme(themes[await read()]),
    async choose(chrome: Chrome): Promise<void> {
      // Choosing the look that is already in force writes nothing and tells nobody.
      if (!CHROMES.includes(chrome) || chrome === (await read())) return;
      await writeKept(file, { chrome });
      await desktop.setTheme(themes[chrome]);
      for (const hear of hearers) hear(chrome);
    },
    onChange: (hear: (chrome: Chrome) => void) => void hearers.push(hear),
  };
}

export type Look = ReturnType<typeof createLook>;
