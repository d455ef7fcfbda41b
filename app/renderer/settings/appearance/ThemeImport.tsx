/*
 * Takes a pasted theme and stores it for the given mode. Text that cannot be read as a theme is
 * refused with a message and stays in the box to be mended; only success or Cancel closes the
 * form.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import type { ResolvedChrome } from '@vantora/studio-contracts/appearance.ts';
import { useState } from 'react';
import { readTheme, setTheme } from './themes.ts';

export function ThemeImport({ chrome, onDone }: { chrome: ResolvedChrome; onDone: () => void }) {
  const [text, setText] = useState('');
  const [isRefused, setRefused] = useState(false);

  function take() {
    // Undefined covers both text that is not JSON and JSON that is no theme, so one message serves
    // for both.
    const theme = readTheme(text);
    if (!theme) return setRefused(true);
    setTheme(chrome, theme);
    onDone();
  }

  return (
    <div className="mt-3.5 mb-4 grid gap-2.5">
      <TextArea
        aria-label="Theme to import"
        placeholder="Paste a theme copied from Appearance"
        rows={3}
        autoFocus
        spellCheck={false}
        value={text}
        error={isRefused && 'That is not a theme. Copy one with the Copy theme button and paste it here.'}
        onChange={({ currentTarget }) => {
          // The refusal was about the former text, so any edit takes it away.
          setText(currentTarget.value);
          setRefused(false);
        }}
      />
      <div className="flex gap-2">
        <Button kind="line" size="home" disabled={!text.trim()} onClick={take}>
          Import
        </Button>
        <Button size="home" onClick={onDone}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
