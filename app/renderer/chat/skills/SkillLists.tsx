/*
 * Draws the skills held in the shared store in up to four groups, with a filter over them and
 * switches for those that can be turned on or off. The filter is local and changes only what is
 * shown. A single checkbox and the buttons over the person's own skills take the same path: rows
 * already in the wanted state are left out, and the ids of the others go to `setSkills`. Nothing
 * here starts a reading on mount; that is left to whoever shows the lists, and 'Try again' repeats
 * it.
 */
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState, type ReactNode } from 'react';
import { nameOf, rowOf } from '../../composer/connect/connectAgent.ts';
import { SkillCard } from './SkillCard.tsx';
import { readSkills, setSkills, skillTitle, useSkills } from '../../composer/menus/skillStore.ts';
import { endInWholeRow } from './wholeRows.ts';

interface SkillListsProps {
  project: Folder;
  engine: string;
}

export function SkillLists({ engine, project }: SkillListsProps) {
  const { app, appState, formats, state, workflows, yours } = useSkills();
  const [filter, setFilter] = useState('');
  const [unfolded, setUnfolded] = useState(false);
  // Blank input becomes the empty string, which each name includes, so the groups then stand
  // unfiltered.
  const wanted = filter.trim().toLowerCase();
  const fits = (name: string) => [name, skillTitle(name)].some((text) => text.toLowerCase().includes(wanted));
  const matching = (rows: SkillRow[]) => rows.filter(({ name }) => fits(name));
  // `app` holds bare names without a switch, so `fits` takes them directly; the other three hold
  // rows. The unfiltered lists are still needed below, to tell an empty setup from a filter that
  // matches nothing.
  const [always, films, ways, own] = [app.filter(fits), matching(formats), matching(workflows), matching(yours)];
  // Only the rows that would change: with one on and one off, 'Select all' sends just the second.
  // An empty result also disables the button.
  const idsOf = (rows: SkillRow[], on: boolean) => rows.filter((row) => row.on !== on).map(({ id }) => id);
  const set = (rows: SkillRow[], on: boolean) => void setSkills(project, engine, idsOf(rows, on), on);
  const again = <TextButton onClick={() => void readSkills(project, engine)}>Try again</TextButton>;
  // Call it through an arrow inside `map`, whose index would otherwise arrive as `title`. The
  // person's own skills pass their raw name instead of the title made from it.
  const line = (row: SkillRow, title = skillTitle(row.name)) => (
    <SkillLine key={row.id} row={row} title={title} onSet={(on) => set([row], on)} />
  );
  // Works on what the filter leaves: with ten skills and three matches, 'Clear' switches off those
  // three at most.
  const all = (words: string, on: boolean) => (
    <TextButton disabled={idsOf(own, on).length === 0} onClick={() => set(own, on)}>
      {words}
    </TextButton>
  );

  // The hooks stand above these returns because React needs the same ones in the same order at
  // each render.
  if (state === 'loading') return <p className="text-ink-3">Reading skills…</p>;
  if (state === 'failed') return <p>The skills could not be read. {again}</p>;
  // A filter or a format that is on holds the group open, even while `unfolded` is false, so a
  // choice in force is not folded away.
  const showsFormats = unfolded || wanted !== '' || formats.some(({ on }) => on);
  // Shown when `yours` is empty. An engine that leaves the person's skills out gets its own
  // sentence, since an empty list then doesn't mean that they have none.
  const none = rowOf(engine)?.leavesOwnSkills
    ? `Your own ${nameOf(engine)} skills aren't loaded in this chat.`
    : `None in your ${nameOf(engine)} setup.`;
  // The field goes by the unfiltered lists, or typing a word without a match would take away the
  // field itself. The section for the person's own skills likewise goes when none of them matches,
  // but stays to say so when there are none at all.
  return (
    <>
      {app.length + formats.length + workflows.length + yours.length > 0 && (
        <Field
          aria-label="Find a skill"
          placeholder="Find a skill"
          icon={<Icon name="search" size={14} />}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        />
      )}
      {wanted && always.length + films.length + ways.length + own.length === 0 && (
        <p role="status" className="mt-2 text-ink-2">
          No skill matches “{filter.trim()}”.
        </p>
      )}
      <div ref={endInWholeRow} className="-mx-1 flex min-h-0 flex-col overflow-y-auto px-1">
        {(!wanted || always.length > 0) && (
          <Section title="Vantora">
            {appState === 'failed' && (
              <p className="text-ink-2">
                Vantora skills couldn&apos;t be set up, so the chat runs without them. {again}
              </p>
            )}
            <ul data-app-skills-list className="max-h-[130px] overflow-y-auto">
              {always.map((name) => (
                <li key={name} title="Always on" className="flex h-[26px] items-center gap-2 px-1 text-ink-2">
                  <Icon name="check" />
                  <span className="truncate">{name}</span>
                </li>
              ))}
            </ul>
          </Section>
        )}
        {films.length > 0 && (
          <section aria-label="Talking-head formats" className="mt-3">
            <button
              type="button"
              aria-expanded={showsFormats}
              onClick={() => setUnfolded(!showsFormats)}
              className="mb-1 flex items-center gap-1 rounded-clip text-ink-2 hover:text-ink"
            >
              Talking-head formats
              <Icon name={showsFormats ? 'chevronDown' : 'chevronRight'} size={12} />
            </button>
            <div className="max-h-[78px] overflow-y-auto">
              {showsFormats &&
                films.map((row) =>
                  line({
                    ...row,
                    description: row.description || 'A talking-head video format, used only when picked',
                  }),
                )}
            </div>
          </section>
        )}
        {ways.length > 0 && <Section title="Workflows">{ways.map((row) => line(row))}</Section>}
        {!rowOf(engine)?.bundled && (own.length > 0 || yours.length === 0) && (
          <Section
            title="Your skills"
            actions={
              yours.length > 0 && (
                <>
                  {all('Select all', true)}
                  {all('Clear', false)}
                </>
              )
            }
          >
            <div data-skills-list>
              {own.map((row) => (
                <SkillCard key={row.id} row={row} engine={engine}>
                  <div data-skill-row>
                    {line(row, row.name)}
                    <p className="-mt-1 truncate pb-1 pl-7 text-ink-3">{row.description}</p>
                  </div>
                </SkillCard>
              ))}
            </div>
            {yours.length === 0 && <p className="text-ink-3">{none}</p>}
          </Section>
        )}
      </div>
    </>
  );
}

function Section({ actions, children, title }: { actions?: ReactNode; children: ReactNode; title: string }) {
  return (
    <section aria-label={title} className="mt-3">
      <div className="flex items-center gap-2.5 pb-1 text-ink-2">
        <h3 className="flex-1">{title}</h3>
        {actions}
      </div>
      {children}
    </section>
  );
}

interface SkillLineProps {
  row: SkillRow;
  title: string;
  onSet: (on: boolean) => void;
}

/**
 * `data-skill-row` marks what `endInWholeRow` measures. An own skill wraps this line in a second
 * marked element that also holds the description. The outer one comes first in document order, so
 * a list cut there ends above both, not between them.
 */
function SkillLine({ onSet, row: { description, kind, on }, title }: SkillLineProps) {
  return (
    <div
      title={description}
      data-skill-row
      className="flex h-[26px] items-center gap-2 rounded-control px-1 *:first:min-w-0 hover:bg-hover"
    >
      <Checkbox checked={on} onChange={onSet}>
        <span className="truncate">{title}</span>
      </Checkbox>
      {kind === 'plugin' && <Badge>Plugin</Badge>}
    </div>
  );
}
