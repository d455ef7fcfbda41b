/*
 * Carries the saved grade over to other pictures of the film, clears grades by page or film, and
 * switches this one off or on. The saved grade is turned into text on render, and the menu items
 * pass that text, or null to clear, to `edits.gradeAll` with a scope. The button for the whole
 * film waits for a count of pictures that is fetched when the panel appears.
 */
import { serializeVnaColorGrading } from '@vantora/core/grading/gradeText.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useEffect, useState } from 'react';
import type { GradeScope } from '../../studio/edits/gradeEdits.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import type { Grade } from './useGrade.ts';

/** The same grade on every picture of the film, as one step; or none, here or everywhere. */
export function GradeOthers({ look, disabled }: { look: Grade; disabled: boolean }) {
  const { edits } = useFilm();
  const { isOff, saved } = look;
  // Zero until the count arrives, so the button stays hidden until more than one picture is known.
  // A failed count leaves it hidden on a first load, while the menu still works.
  const [count, setCount] = useState(0);
  useEffect(() => {
    // Set on cleanup, so an answer that comes after unmounting or for earlier `edits` is dropped
    // instead of overwriting the newer count.
    let late = false;
    edits.countPictures('project').then(
      (found) => late || setCount(found),
      (failure: unknown) => console.warn('[grading]', failure),
    );
    return () => {
      late = true;
    };
  }, [edits]);
  // Gives back a click handler instead of acting at once; calling it during render is therefore
  // harmless. A null `grade` clears the scope.
  const all = (name: string, scope: GradeScope, grade: string | null) => () => {
    trackPanelControl('button', name);
    void edits.gradeAll(scope, grade);
  };
  // Made from `saved`, so a look that is merely being previewed is not spread to other clips.
  const text = serializeVnaColorGrading(saved);
  return (
    <div className="mt-2 flex items-center gap-1">
      {count > 1 && (
        <Button kind="line" disabled={disabled || isOff} onClick={all('Use on all clips', 'project', text)}>
          Use on all {count} clips
        </Button>
      )}
      <DropdownMenu
        trigger={
          <IconButton label="More about this grade" disabled={disabled}>
            <Icon name="more" />
          </IconButton>
        }
      >
        <MenuItem
          onClick={() => {
            trackPanelControl('toggle', 'grade');
            void look.switchOff(!isOff);
          }}
        >
          {isOff ? 'Turn it on' : 'Turn it off, and keep it'}
        </MenuItem>
        <MenuItem disabled={isOff} onClick={all('Use on this page', 'page', text)}>
          Use on all clips of this page
        </MenuItem>
        <MenuSeparator />
        <MenuItem onClick={all('Clear this page', 'page', null)}>Clear the grades of this page</MenuItem>
        <MenuItem onClick={all('Clear everywhere', 'project', null)}>Clear the grades of the whole film</MenuItem>
      </DropdownMenu>
    </div>
  );
}
