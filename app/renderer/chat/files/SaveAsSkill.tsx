/*
 * Offers a button that opens a small form for a name, then hands the page, that name and the run's
 * engine to the desktop host. `name` is both the field's text and the form's state: undefined
 * means closed, while an empty string is an open form with nothing typed.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { use, useRef, useState } from 'react';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { failureSentence } from '../../frame/reports.ts';
import { RunContext } from '../card/RunContext.ts';
import { fileName } from '../../media/fileWords.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { usePress } from '../usePress.ts';

/** Keeps a page among the skills of the agent that made it. */
export function SaveAsSkill({ path }: { path: ProjectPath }) {
  const { project } = useChatPlace();
  const { engine } = use(RunContext);
  // An engine that is not in the list counts as one that loads no skills, and the button is then
  // not drawn.
  const keepsSkills = useAgentChoice(({ engines }) =>
    engines.some(({ id, loadsSkills }) => id === engine && loadsSkills),
  );
  const [name, setName] = useState<string>();
  const [told, setTold] = useState('');
  const opener = useRef<HTMLButtonElement>(null);
  const { busy, press } = usePress();
  if (!keepsSkills || !('savePageSkill' in desktop.agent)) return null;

  async function save() {
    try {
      // `name` is defined here because the form that submits is drawn only while it is.
      await desktop.agent.savePageSkill(project.path, path, name!, engine);
      // Focus moves before the form goes, or it would be lost along with the field.
      opener.current?.focus();
      setName(undefined);
      setTold('Saved to your skills.');
    } catch (failure) {
      // `name` is left alone, so the form stays open with what was typed.
      setTold(failureSentence(failure, "The page couldn't be saved as a skill."));
    }
  }

  return (
    <>
      <Button
        ref={opener}
        size="tool"
        aria-expanded={name !== undefined}
        className="-mr-2 text-ink-2"
        onClick={() => {
          setTold('');
          setName(name === undefined ? fileName(path).replace(/\.html$/i, '') : undefined);
        }}
      >
        Save as skill
      </Button>
      {name !== undefined && (
        <form
          className="flex w-full gap-1.5 pt-1"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the window anew.
            event.preventDefault();
            press(save);
          }}
        >
          <Field
            autoFocus
            size="tool"
            aria-label="Skill name"
            className="min-w-0 flex-1"
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
          <Button type="submit" kind="solid" size="tool" busy={busy}>
            Save
          </Button>
        </form>
      )}
      <span role="status" className="w-full empty:hidden">
        {told}
      </span>
    </>
  );
}
