/*
 * Lists the variables of the shown page and lets values be tried on the running film before they
 * are written. Trials live in the film's store: a row calls attempt, which builds a new map for
 * preview, and the stored map comes back through useFilmState to the rows, the count and the
 * merged values. Those values, defaults with trials on top, are what the template part copies or
 * saves for a render. The other pages get rows without trials, so a value changed there is written
 * directly.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { copyText } from '../../frame/copyText.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { trackPanelControl } from '../trackPanelControl.ts';
import { useShownPage, useVariables } from './useVariables.ts';
import { NEW_VARIABLE } from './variableDraft.ts';
import { VariableForm } from './VariableForm.tsx';
import { VariableList } from './VariableList.tsx';

/** The values that make a film a template: tried out here, kept when they are good, and given to a render by command. */
export function VariablesSection() {
  const film = useFilm();
  const page = useShownPage();
  const found = useVariables(page);
  const tried = useFilmState(({ triedVariables }) => triedVariables);
  const refused = useFilmState(({ locks }) => locks.refused);
  const [isNew, setNew] = useState(false);
  // Until the page has been read found is null, and both lists count as empty.
  const { declarations = [], undeclared = [] } = found ?? {};
  const count = Object.keys(tried).length;
  // Trials are spread last and win over defaults: { title: 'A', size: 4 } with size tried as 6
  // gives { title: 'A', size: 6 }.
  const values = { ...Object.fromEntries(declarations.map(({ id, default: usual }) => [id, usual])), ...tried };

  function preview(triedVariables: Readonly<Record<string, unknown>>) {
    // The film is loaded anew, and stays where it is.
    film.player.cue(film.player.playhead.time());
    // The map is replaced whole, so preview({}) ends every trial at once.
    film.store.setState({ triedVariables });
  }
  // Undefined ends the trial of this id; another value, be it false or an empty text, is set as
  // the trial. The old map is not changed, a new one is built from it.
  function attempt(id: string, value: unknown) {
    const { [id]: _, ...rest } = tried;
    preview(value === undefined ? rest : { ...rest, [id]: value });
  }

  // React builds the section anew when its key changes, so defaultCollapsed is applied afresh.
  // That unfolds it when the first declaration is found or when the plus button asks for a form.
  return (
    <FoldingSection
      // It opens for what was found, and for a form that was asked for.
      key={String(isNew || declarations.length > 0)}
      title="Variables"
      summary={declarations.length > 0 ? String(declarations.length) : 'None'}
      defaultCollapsed={!isNew && declarations.length === 0 && undeclared.length === 0}
      accessory={
        <IconButton size="tool" label="Add a variable" blocked={refused} onClick={() => setNew(true)}>
          <Icon name="plus" size={15} />
        </IconButton>
      }
    >
      {isNew && (
        <VariableForm
          draft={NEW_VARIABLE}
          onCancel={() => setNew(false)}
          onSave={(declaration) => {
            // The form closes only after a saved answer, so a declaration that was not written can
            // be corrected without typing it again.
            void film.variables.declare(page, declaration).then(({ status }) => status === 'saved' && setNew(false));
          }}
        />
      )}
      {declarations.length > 0 ? (
        <p className="flex h-7 items-center justify-between text-ink-3">
          <span className={count > 0 ? 'text-accent-ink' : ''}>
            {count > 0 ? `Previewing ${count} custom` : 'Previewing defaults'}
          </span>
          {count > 0 && <TextButton onClick={() => preview({})}>Reset</TextButton>}
        </p>
      ) : (
        !isNew && <p className="text-ink-3">A variable is a word, colour or picture that changes from film to film.</p>
      )}
      <VariableList path={page} declarations={declarations} tried={tried} onTry={attempt} />
      {undeclared.length > 0 && (
        <>
          <h4 className="mt-2 text-ink-3">Read by scripts, not declared</h4>
          {undeclared.map((id) => (
            <p key={id} className="flex h-7 items-center justify-between">
              <code className="truncate font-mono text-small">{id}</code>
              <Tooltip label="Declare as a string variable">
                <TextButton
                  disabled={refused !== null}
                  onClick={() => void film.variables.declare(page, { id, type: 'string', label: id, default: '' })}
                >
                  Declare
                </TextButton>
              </Tooltip>
            </p>
          ))}
        </>
      )}
      {declarations.length > 0 && <UseThisTemplate page={page} values={values} />}
      <OtherPages page={page} />
    </FoldingSection>
  );
}

/** What no shell reads as more than a name. */
const PLAIN = /^[\w./-]+$/;

function UseThisTemplate({ page, values }: { page: ProjectPath; values: Record<string, unknown> }) {
  const { id, edits } = useFilm();
  // The page goes into the command without quotes. 'scenes/intro.html' passes the test; 'my
  // intro.html' has a space, so the command is null and a hint to rename stands in its place.
  const command = PLAIN.test(page)
    ? `vantora render . --composition ${page} --variables .vantora/render-variables.json`
    : null;

  async function copy(text: string, name: string) {
    edits.onNotice((await copyText(text)) ? `${name} copied.` : 'Could not copy.');
  }
  async function copyCommand(line: string) {
    trackPanelControl('button', 'Copy render command');
    const body = JSON.stringify(values);
    const headers = { 'content-type': 'application/json' };
    // The command reads its values from a file in the project, so they are sent there before the
    // line is copied. A failed connection becomes null and an error status leaves ok false; both
    // lead to the notice below, and the clipboard stays as it was.
    const answer = await fetch(projectAddress(id, 'render-variables'), { method: 'PUT', headers, body }).catch(
      () => null,
    );
    if (answer?.ok) await copy(line, 'Render command');
    else edits.onNotice('The values could not be saved in the project, so the command was not copied.', 'error');
  }

  return (
    <>
      <h4 className="mt-3 mb-1 font-strong">Use this template</h4>
      {command ? (
        <code title={command} className="block truncate rounded-control bg-sunk px-2 py-1 font-mono text-small">
          {command}
        </code>
      ) : (
        <p className="text-ink-3">
          Rename this composition to letters, digits, <code>_ . / -</code> to copy a render command. A shell would read
          other characters in its name as syntax.
        </p>
      )}
      <span className="mt-2 flex gap-2">
        {command && (
          <Tooltip label="Saves what the preview shows to .vantora/render-variables.json. Run the command from the project folder.">
            <Button onClick={() => void copyCommand(command)}>Copy render command</Button>
          </Tooltip>
        )}
        <Tooltip label="Effective values (defaults merged with preview overrides)">
          <Button kind="plain" onClick={() => void copy(JSON.stringify(values, null, 2), 'Values JSON')}>
            Copy values JSON
          </Button>
        </Tooltip>
      </span>
    </>
  );
}

/** The variables of the project's other compositions, which are changed where they are declared. */
function OtherPages({ page }: { page: ProjectPath }) {
  const { id } = useFilm();
  const [pages, setPages] = useState<readonly ProjectPath[]>([]);
  useEffect(() => {
    // Set by the cleanup, so an answer for an earlier project, or one that comes after the section
    // is gone, does not reach the state.
    let late = false;
    fetch(projectAddress(id, ''))
      .then((answer) => answer.json() as Promise<{ compositions: ProjectPath[] }>)
      .then(
        ({ compositions }) => late || setPages(compositions),
        () => {}, // the shown page has its own all the same
      );
    return () => {
      late = true;
    };
  }, [id]);
  // The shown page has its rows above and would otherwise appear twice.
  return pages.filter((path) => path !== page).map((path) => <OtherPage key={path} path={path} />);
}

/**
 * A component for each page, because useVariables is a hook and may not be called in a loop whose
 * length changes.
 */
function OtherPage({ path }: { path: ProjectPath }) {
  const found = useVariables(path);
  // Covers both a page that is still being read and one that declares nothing, so no bare heading
  // appears.
  if (!found?.declarations.length) return null;
  return (
    <>
      <h4 className="mt-3 truncate text-ink-3">{path}</h4>
      <VariableList path={path} declarations={found.declarations} />
    </>
  );
}
