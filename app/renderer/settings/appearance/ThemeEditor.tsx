/*
 * Edits the colours and font of the mode now on screen, and copies, imports or drops its theme.
 * Every edit goes through setTheme into the appearance store and returns through the hooks, which
 * also brings the warnings up to date. Only the import form and the outcome of copying are local
 * state.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Face, ResolvedChrome, Theme } from '@vantora/studio-contracts/appearance.ts';
import { useState } from 'react';
import { useAppearance, useResolvedChrome } from '../../frame/appearance/appearanceStore.ts';
import { READABLE } from '../../frame/appearance/themeColours.ts';
import { copyText } from '../../frame/copyText.ts';
import { SettingRow } from '../rows/SettingRow.tsx';
import { ColorField } from './ColorField.tsx';
import { ThemeImport } from './ThemeImport.tsx';
import { isDark, setTheme, themeInForce, themeText, weakText } from './themes.ts';

const modeNames: Record<ResolvedChrome, string> = { paper: 'Light', night: 'Dark' };
const faces: readonly { value: Face; label: string }[] = [
  { value: 'archivo', label: 'Archivo' },
  { value: 'system', label: 'System' },
  { value: 'code', label: 'Code' },
];

/** The theme of the mode that the person sees, so that every change shows at once. */
export function ThemeEditor() {
  const appearance = useAppearance();
  const chrome = useResolvedChrome();
  const [importing, setImporting] = useState(false);
  // Undefined says nothing, true says that it was copied, false that it failed. An edit or leaving
  // the button clears it, so the word does not outlast the theme it was about.
  const [copied, setCopied] = useState<boolean>();
  const theme = themeInForce(appearance, chrome);
  // Dropping a theme writes undefined under its mode, so the value is tested and not whether the
  // key is there.
  const isOwn = appearance.themes[chrome] !== undefined;
  // Starts from the theme in force, so the first edit of the app's look stores a whole theme:
  // changing just the accent also fixes the background, text and font. From then on the mode
  // counts as having its own.
  const change = (part: Partial<Theme>) => {
    setCopied(undefined);
    setTheme(chrome, { ...theme, ...part });
  };

  // The key builds the three fields anew when the mode changes, so text half typed for one mode is
  // not committed to the other. The notice about the background compares two answers: white in
  // dark mode is not dark while the mode is night, so they differ and it shows.
  return (
    <section data-setting="theme" aria-labelledby="theme-title" className="pt-8">
      <h2 id="theme-title" className="cut-wide mb-3 text-title">
        Your {modeNames[chrome].toLowerCase()} theme
      </h2>
      <div key={chrome} className="grid grid-cols-3 gap-4">
        <ColorField label="Background" value={theme.background} onChange={(background) => change({ background })} />
        <ColorField label="Text" value={theme.foreground} onChange={(foreground) => change({ foreground })} />
        <ColorField label="Accent" value={theme.accent} onChange={(accent) => change({ accent })} />
      </div>
      <WeakText theme={theme} onUse={(foreground) => change({ foreground })} />
      {isDark(theme.background) !== (chrome === 'night') && (
        <p role="status" className="mt-3.5 text-read text-ink-2">
          This background is {isDark(theme.background) ? 'dark' : 'light'}, but parts of the app still use{' '}
          {modeNames[chrome]} mode. Choose a different background if they do not match.
        </p>
      )}
      {importing ? (
        <ThemeImport chrome={chrome} onDone={() => setImporting(false)} />
      ) : (
        <div className="mt-3.5 mb-4 flex flex-wrap items-center gap-2">
          <Button
            kind="line"
            size="home"
            onClick={() => void copyText(themeText(theme)).then(setCopied)}
            onBlur={() => setCopied(undefined)}
          >
            Copy theme
          </Button>
          <Button size="home" onClick={() => setImporting(true)}>
            Import…
          </Button>
          {isOwn && (
            <Button size="home" onClick={() => setTheme(chrome, undefined)}>
              Use Vantora’s own
            </Button>
          )}
          <span role="status" className="text-read text-ink-2">
            {copied === true && 'Copied'}
            {copied === false && 'Could not copy. Allow this page to use the clipboard and try again.'}
          </span>
        </div>
      )}
      <SettingRow setting="font">
        <Segmented label="Font" value={theme.font} options={faces} onChange={(font) => change({ font })} />
      </SettingRow>
    </section>
  );
}

/**
 * Warns while the text is too faint for its background and offers a colour that passes. With
 * #8d8577 on #f4efe6 it tells of 3.1:1. Taking the offer goes through the same change as typing it
 * would, and the warning then goes away by itself.
 */
function WeakText({ theme, onUse }: { theme: Theme; onUse: (foreground: string) => void }) {
  // The offer is the first passing one of the mixes towards black or white in steps of 2%, so it
  // stays near the person's colour.
  const weak = weakText(theme);
  if (!weak) return null;
  return (
    <div
      role="alert"
      className="mt-3.5 flex items-center gap-2.5 rounded-panel bg-waiting-soft py-2 pr-2 pl-3 text-read text-waiting"
    >
      <Icon name="warn" size={17} className="flex-none" />
      <span className="flex-1">
        Text reads at {weak.ratio}:1 on this background. Body text needs {READABLE}:1.
      </span>
      <Button kind="line" className="text-waiting! inset-ring-current!" onClick={() => onUse(weak.better)}>
        Use {weak.better.toUpperCase()}
      </Button>
    </div>
  );
}
