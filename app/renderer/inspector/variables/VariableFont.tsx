/*
 * Shows a font picker for a variable and commits the picked family in the shape the value had, a
 * plain name or a record. A pick that needs copying goes through copyFont first, and the commit
 * waits for its answer.
 */
import { FontPicker } from '@vantora/kit/fonts/FontPicker.tsx';
import { useState } from 'react';
import { copyFont } from '../../stage/FontField.tsx';
import { isEverywhere, useFonts } from '../../stage/useFonts.ts';
import { useFilm } from '../../studio/FilmContext.ts';

interface VariableFontProps {
  disabled: boolean | undefined;
  /** A family, or a record with its `name`. */
  value: unknown;
  onCommit: (value: unknown) => void;
}

/** A variable's typeface: one of the film, or of this computer, which is copied into the project first. */
export function VariableFont({ disabled, value, onCommit }: VariableFontProps) {
  const { edits } = useFilm();
  const { read, isOnComputer, ...fonts } = useFonts();
  const [copied, setCopied] = useState<string | null>(null);
  const record = typeof value === 'object' && value !== null ? value : null;
  const family = String((record ? (record as { name?: unknown }).name : value) ?? '');

  async function pick(name: string) {
    const isCopied = isOnComputer(name) && !isEverywhere(name);
    setCopied(isCopied ? name : null);
    const chosen = isCopied ? await copyFont(name, edits) : name;
    setCopied(null);
    // A null from copyFont commits nothing, so the old value stands. A record keeps its other
    // members: { name: 'A', weight: 4 } becomes { name: 'B', weight: 4 } when 'B' is chosen.
    if (chosen !== null) onCommit(record ? { ...record, name: chosen } : chosen);
  }

  return (
    <FontPicker
      {...fonts}
      wide
      maker={[]}
      google={[]}
      googleLoading={false}
      disabled={disabled}
      family={family || 'Font'}
      downloading={copied}
      onOpen={() => void read()}
      onPick={(name) => void pick(name)}
    />
  );
}
