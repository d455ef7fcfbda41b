/*
 * Shows the "/" menu: commands of the composer and skills for the agent, in one list with a
 * highlight. Skills are read into a shared store on opening, and `slashRows` joins them with the
 * commands for the typed words. Picking a command clears the words and runs it; picking a skill
 * puts a token in their place and may turn the skill on. The state of the store also decides which
 * note stands under the list.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MatchedText } from '@vantora/kit/marks/MatchedText.tsx';
import { TypingOption } from '@vantora/kit/popups/TypingOption.tsx';
import { Fragment, useEffect } from 'react';
import { readSkills, setSkills, useSkills } from './skillStore.ts';
import { writePillToken } from '../references/promptReference.ts';
import {
  CaretMenu,
  menuAboutLook,
  menuHeadingLook,
  menuListLook,
  useCursor,
  type CaretMenuParts,
} from './CaretMenu.tsx';
import { listKeys } from './menuKeys.ts';
import { skillName, slashRows, type SlashCommand, type SlashRow } from './slashRows.ts';

interface SlashMenuProps {
  /**
   * `commands` are offered only when the slash opens the message. `engine` goes with the project
   * path into both the reading and the switching of skills.
   */
  parts: CaretMenuParts;
  commands: readonly SlashCommand[];
  engine: string;
}

/** "/": what the composer can do, and the skills that the agent can load. */
export function SlashMenu({ commands, engine, parts }: SlashMenuProps) {
  const { box, place, typed } = parts;
  const project = place.project?.path ?? null;
  const skills = useSkills();
  // Reads again when the project or the engine changes. `void` keeps the promise from being
  // returned to React, which expects a cleanup function or nothing.
  useEffect(() => void readSkills(project, engine), [engine, project]);
  // A command is the whole message.
  const rows = slashRows(typed.from === 0 ? commands : [], skills, typed.query);
  const cursor = useCursor(typed.query, rows.length);
  // Undefined when nothing matches: the cursor then stays at 0, where there is no row. The list
  // and the box about it depend on this.
  const shown = rows[cursor.index];

  // Reached from keys through `CaretMenu` and from clicks on a row, both with an index into the
  // current rows.
  function pick(index: number) {
    const row = rows[index]!;
    // The words go before the command runs, so it finds the prompt without them. A disabled
    // command leaves them standing, though its `run` is still called.
    if ('command' in row) {
      if (!row.command.disabled) box.replaceRange(typed, '');
      return row.command.run();
    }
    // `format` is added to the token only when the row has one.
    const { format, skill } = row;
    box.insertTokens(
      [writePillToken({ t: 'skill', id: skill.id, name: skill.name, ...(format && { format }) })],
      typed,
    );
    // Without a project there is nowhere to turn the skill on, so only the token is written. The
    // switch isn't waited for.
    if (project !== null && !skill.on) void setSkills(project, engine, [skill.id], true);
  }

  // A heading is drawn where it differs from that of the row before, so rows of one group must
  // stand together or it would repeat. Commands have none, and neither has the missing row before
  // the first.
  const headingOf = (row: SlashRow | undefined) => {
    if (!row || 'command' in row) return undefined;
    if (row.skill.on) return 'On in this project';
    return project === null ? 'Turn on for this new project' : 'Off · picking turns it on';
  };
  const none = typed.query
    ? `No skill called “${typed.query}”. Keep typing to send it as words.`
    : "No skills to pick. Vantora's own are always on.";
  // Looked up by the store's state. Loading and failed notes can stand beside commands that
  // already show; the ready entry is false as soon as there is a row, and then no note is drawn.
  const note = { loading: 'Reading skills…', failed: "Your skills couldn't be read.", ready: !shown && none };
  const about = shown && ('command' in shown ? shown.command : shown.skill).description;
  return (
    <CaretMenu data-slash-menu parts={parts} cursor={cursor} read={(event) => listKeys(event, cursor)} onPick={pick}>
      {shown && (
        <div id={cursor.listId} role="listbox" aria-label="Skills to use" className={menuListLook}>
          {rows.map((row, index) => (
            <Fragment key={'command' in row ? row.command.name : row.skill.id}>
              {headingOf(row) !== headingOf(rows[index - 1]) && (
                <p role="presentation" className={menuHeadingLook}>
                  {headingOf(row)}
                </p>
              )}
              <TypingOption
                id={cursor.rowId(index)}
                data-slash-on={('skill' in row && row.skill.on) || undefined}
                title={('command' in row ? row.command : row.skill).description}
                highlighted={index === cursor.index}
                disabled={'command' in row && row.command.disabled}
                onHighlight={() => cursor.moveTo(index)}
                onPick={() => pick(index)}
              >
                <span className="flex-1 truncate">
                  /
                  <MatchedText
                    loosely
                    text={'command' in row ? row.command.name : skillName(row.skill)}
                    query={typed.query}
                  />
                </span>
                <span className="flex items-center gap-1 text-ink-3">
                  {'skill' in row && row.skill.on && <Icon name="check" size={13} />}
                  {'command' in row ? row.command.label : row.skill.on ? 'On' : 'Off'}
                </span>
              </TypingOption>
            </Fragment>
          ))}
        </div>
      )}
      {note[skills.state] && (
        <p role="status" className="p-2 text-ink-2">
          {note[skills.state]}
        </p>
      )}
      {about && (
        <div data-slash-about className={`${menuAboutLook} h-12`}>
          <p className="line-clamp-2">{about}</p>
        </div>
      )}
    </CaretMenu>
  );
}
