/*
 * Holds the state that the keyboard picture and the list share: the layout, the held layer, the
 * hidden scopes and the picked key. The key map and the keyboard are turned into rows, each with a
 * code and a layer, and both views filter those same rows. The American keyboard stands in until
 * readKeyboard answers. A key can be picked by a click or by pressing it, and the list then
 * shrinks to what that key runs in the current layer.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { shortcutScopes, type ShortcutScope } from '@vantora/kit/keys/keyActions.data.ts';
import { shortcutRows } from '@vantora/kit/keys/shortcutRows.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { useEffect, useState } from 'react';
import { useKeyMap } from '../../frame/personKeys.ts';
import { isMac, systemWords } from '../../frame/platform.ts';
import { americanKeyboard, placeKey, readKeyboard, type Modifier } from './keyboard.ts';
import { KeyboardPicture } from './KeyboardPicture.tsx';
import { keyName } from './keyName.ts';
import { ScopeDot, type ShortcutRow } from './ScopeDot.tsx';
import { ShortcutLine } from './ShortcutLine.tsx';

const scopes = Object.keys(shortcutScopes) as ShortcutScope[];
/**
 * Toggles one modifier and keeps the order m, c, a, s. "s" with "m" gives "ms", and "ms" with "s"
 * gives "m". placeKey writes its layers in the same order, which is why layers can be compared as
 * plain strings.
 */
const withMod = (layer: string, modifier: Modifier) =>
  (['m', 'c', 'a', 's'] as const).filter((one) => layer.includes(one) !== (one === modifier)).join('');

/** The same keys twice: on a picture of the keyboard, and as a list in which each can be changed. */
export function ShortcutsPane() {
  const map = useKeyMap();
  const [keyboard, setKeyboard] = useState(() => americanKeyboard(isMac));
  const [layer, setLayer] = useState('');
  const [hidden, setHidden] = useState<readonly ShortcutScope[]>([]);
  const [picked, setPicked] = useState<string>();
  // The layout arrives later, so an answer that comes after the pane has closed is dropped.
  useEffect(() => {
    let isHere = true;
    void readKeyboard(isMac).then((read) => isHere && setKeyboard(read));
    return () => void (isHere = false);
  }, []);
  // A pressed key is set and not toggled, unlike a click: pressing the picked key again leaves it
  // picked. The setter keeps its identity, so the listener is only renewed when the layout
  // changes.
  usePlainKeys(keyboard.layout, setPicked);

  // A shortcut whose character the layout lacks gets no code. It lies on no key of the picture,
  // but stays in the full list, where it can be changed.
  const rows = shortcutRows({ map, placeKey: (text) => placeKey(keyboard, text), offersShortcuts: true });
  const isShown = ({ scope }: ShortcutRow) => !hidden.includes(scope);
  // The layer must match exactly: with "m" held, a shortcut in "ms" does not show.
  const onKey = (code: string) => rows.filter((row) => row.code === code && row.layer === layer);
  // Starts with no modifiers, then adds the layers in use and the current one. The last is needed
  // because the picture can reach a layer without shortcuts, and the control still needs an option
  // for its value.
  const layers = [...new Set(['', ...rows.map((row) => row.layer), layer])];
  // A picked key lists its rows even from hidden scopes, but only in this layer. Without one, the
  // list spans all layers and leaves out hidden scopes.
  const listed = picked ? onKey(picked) : rows.filter(isShown);

  return (
    <>
      <KeyboardPicture
        keyboard={keyboard}
        layer={layer}
        onKey={onKey}
        isShown={isShown}
        picked={picked}
        onPick={(code) => setPicked(code === picked ? undefined : code)}
        onMod={(modifier) => setLayer(withMod(layer, modifier))}
      />
      <div className="mt-3 mb-6 flex flex-wrap items-center justify-between gap-3">
        <Segmented
          label="Modifier keys held"
          value={layer || 'none'}
          options={layers.map((one) => ({ value: one || 'none', label: layerName(one) }))}
          onChange={(chosen) => setLayer(chosen === 'none' ? '' : chosen)}
        />
        <div role="group" aria-label="Scopes" className="flex flex-wrap gap-1">
          {scopes.map((scope) => {
            const isOn = !hidden.includes(scope);
            return (
              <button
                key={scope}
                type="button"
                aria-pressed={isOn}
                onClick={() => setHidden(isOn ? [...hidden, scope] : hidden.filter((one) => one !== scope))}
                className="flex h-control items-center gap-1.5 rounded-pill px-2 text-tool text-ink-3 transition-colors hover:bg-hover aria-pressed:text-ink"
              >
                <ScopeDot scope={scope} className={classNames('transition-opacity', !isOn && 'opacity-25')} />
                {shortcutScopes[scope]}
              </button>
            );
          })}
        </div>
      </div>
      {picked && <KeyHead key={picked} {...keyName(picked, keyboard)} onClose={() => setPicked(undefined)} />}
      <ul aria-label="Shortcuts">
        {listed.map((row) => (
          <ShortcutLine key={row.id} row={row} />
        ))}
      </ul>
      {picked && listed.length === 0 && <p className="text-ink-2">This key runs nothing here.</p>}
    </>
  );
}

function layerName(layer: string): string {
  if (!layer) return 'Keys';
  // Where the system has modifier words the signs are set side by side; elsewhere a plus joins
  // them.
  return layer
    .split('')
    .map((modifier) => systemWords.modifierKeys[modifier as Modifier])
    .join(systemWords.modifierWords ? '' : '+');
}

/**
 * The heading takes the focus when it appears, so that the newly picked key is read out. A
 * tabIndex of -1 allows this without making it a stop for Tab.
 */
function KeyHead({ face, full, onClose }: { face: string; full: string; onClose: () => void }) {
  return (
    <div className="mb-2 flex items-center gap-2.5">
      <kbd className="grid h-control min-w-7 place-items-center rounded-[5px] bg-sunk px-2 font-sans">{face}</kbd>
      <h2 ref={(heading) => heading?.focus()} tabIndex={-1} className="cut-wide flex-1 text-title outline-none">
        {full}
      </h2>
      <IconButton label="Close" onClick={onClose}>
        <Icon name="close" />
      </IconButton>
    </div>
  );
}

/** A key that types picks itself on the picture, unless the person is writing. */
function usePlainKeys(codes: ReadonlyMap<string, string>, onCode: (code: string) => void) {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { altKey, code, ctrlKey, defaultPrevented, isComposing, metaKey, repeat, target } = event;
      // Shift is not in this test, so Shift+K picks K as well, and the layer stays what it was.
      if (altKey || ctrlKey || metaKey || repeat || isComposing || defaultPrevented || keyboardTaken()) return;
      // Only keys that type a character in this layout count. Enter, Tab and the arrows keep their
      // usual work, and text fields keep their letters.
      if (!codes.has(code) || (target as Element).closest('input, textarea, [contenteditable]')) return;
      event.preventDefault();
      onCode(code);
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [codes, onCode]);
}
