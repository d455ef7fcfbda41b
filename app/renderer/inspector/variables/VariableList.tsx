/*
 * Draws a row for each declaration, with a control for its value and a menu of what else can be
 * done with it. A committed value takes one of two ways: with onTry it is passed up to the owner,
 * which hands it back in tried, and without onTry it goes straight to variables.setDefault.
 * Editing swaps the row for a VariableForm, whose result goes to variables.update.
 */
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { PictureMenu } from '../../media/PictureMenu.tsx';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { addressFrom } from '../../studio/saves/filmFiles.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import { declarationToDraft } from './variableDraft.ts';
import { VariableForm } from './VariableForm.tsx';
import { VariableValue } from './VariableValue.tsx';

interface VariableListProps {
  path: ProjectPath;
  declarations: readonly CompositionVariable[];
  /** Values that are tried out, where they can be seen; else a value is written at once. */
  tried?: Readonly<Record<string, unknown>>;
  onTry?: (id: string, value: unknown) => void;
}

/** The variables of one page, each with its value. */
export function VariableList({ path, declarations, tried = {}, onTry }: VariableListProps) {
  const { id: film, variables } = useFilm();
  // Null while nothing forbids writing; otherwise it blocks the menu items that change the
  // declaration.
  const refused = useFilmState(({ locks }) => locks.refused);
  // The id of the one row that is open as a form, so opening a second closes the first and drops
  // its draft.
  const [edited, setEdited] = useState<string | null>(null);
  return declarations.map((declaration) => {
    const { id, label, description } = declaration;
    if (edited === id)
      return (
        <VariableForm
          key={id}
          draft={declarationToDraft(declaration)}
          onCancel={() => setEdited(null)}
          onSave={(changed) => {
            // The form stays open with its texts unless the write is reported as saved.
            void variables.update(path, id, changed).then(({ status }) => status === 'saved' && setEdited(null));
          }}
        />
      );
    // Asks for the key and not the value, so a trial of false, 0 or an empty text counts as well.
    const isTried = id in tried;
    const commit = (value: unknown) => (onTry ? onTry(id, value) : void variables.setDefault(path, id, value));
    const picture = tried[id] ?? declaration.default;
    // Trying a value does not write the declaration, so with onTry the value controls stay usable
    // while writing is refused.
    return (
      <div key={id} title={description}>
        <PropertyRow name={label || id} own={isTried}>
          <VariableValue
            declaration={declaration}
            value={tried[id]}
            disabled={refused !== null && !onTry}
            onCommit={commit}
          />
          {declaration.type === 'image' && (
            <PictureMenu
              size="mini"
              label="Choose a picture"
              projectId={film}
              disabled={refused !== null && !onTry}
              onPick={(picked) => {
                const url = addressFrom(path, picked);
                // A picture held as a record keeps its other members: { url: 'a.png', alt: 'x' }
                // becomes { url: 'b.png', alt: 'x' }, while a plain address is replaced whole.
                commit(typeof picture === 'object' && picture !== null ? { ...picture, url } : url);
              }}
            />
          )}
          <DropdownMenu
            align="end"
            trigger={
              <IconButton size="mini" label={`More about ${label || id}`}>
                <Icon name="more" size={13} />
              </IconButton>
            }
          >
            {isTried && (
              <MenuItem
                blocked={refused}
                onClick={() => {
                  trackPanelControl('button', 'Keep value');
                  void variables.setDefault(path, id, tried[id]).then(() => onTry?.(id, undefined));
                }}
              >
                Keep this value
              </MenuItem>
            )}
            {isTried && <MenuItem onClick={() => onTry?.(id, undefined)}>Back to the default</MenuItem>}
            <MenuItem blocked={refused} onClick={() => setEdited(id)}>
              Edit
            </MenuItem>
            <MenuItem tone="danger" blocked={refused} onClick={() => void variables.remove(path, id)}>
              Remove
            </MenuItem>
          </DropdownMenu>
        </PropertyRow>
      </div>
    );
  });
}
