import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState, type ReactNode } from 'react';
import { nameOf } from '../../composer/connect/connectAgent.ts';
import { SkillCard } from './SkillCard.tsx';
import { readSkills, setSkills, skillTitle, useSkills } from './skillStore.ts';

interface SkillListsProps {
  project: Folder;
  engine: string;
}

export function SkillLists({ engine, project }: SkillListsProps) {
  const { formats, state, workflows, yours } = useSkills();
  const [filter, setFilter] = useState('');
  const wanted = filter.trim().toLowerCase();
  const matching = (rows: SkillRow[]) =>
    rows.filter(({ name }) => [name, skillTitle(name)].some((text) => text.toLowerCase().includes(wanted)));
  const [films, ways, own] = [matching(formats), matching(workflows), matching(yours)];
  const set = (rows: SkillRow[], on: boolean) =>
    void setSkills(
      project,
      engine,
      rows.map(({ id }) => id),
      on,
    );

  if (state === 'loading') return <p className="text-ink-3">Reading skills</p>;
  if (state === 'failed') {
    return (
      <p className="flex gap-2">
        <span className="flex-1">The skills could not be read.</span>
        <TextButton onClick={() => void readSkills(project, engine)}>Try again</TextButton>
      </p>
    );
  }
  return (
    <>
      {formats.length + workflows.length + yours.length > 0 && (
        <Field
          aria-label="Find a skill"
          placeholder="Find a skill"
          icon={<Icon name="search" size={14} />}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        />
      )}
      {wanted && films.length + ways.length + own.length === 0 && (
        <p className="mt-2 text-ink-2">No skill matches “{filter.trim()}”.</p>
      )}
      <div className="-mx-1 flex min-h-0 flex-col overflow-y-auto px-1 [scrollbar-width:thin]">
        {films.length > 0 && (
          <Section title="Kinds of films">
            {films.map((row) => (
              <SkillLine key={row.id} row={row} title={skillTitle(row.name)} onSet={(on) => set([row], on)} />
            ))}
          </Section>
        )}
        {ways.length > 0 && (
          <Section title="Ways of working">
            {ways.map((row) => (
              <SkillLine key={row.id} row={row} title={skillTitle(row.name)} onSet={(on) => set([row], on)} />
            ))}
          </Section>
        )}
        {(own.length > 0 || yours.length === 0) && !(wanted && yours.length === 0) && (
          <Section
            title="Your skills"
            actions={
              yours.length > 0 && (
                <>
                  <TextButton
                    disabled={own.every(({ on }) => on)}
                    onClick={() =>
                      set(
                        own.filter(({ on }) => !on),
                        true,
                      )
                    }
                  >
                    Select all
                  </TextButton>
                  <TextButton
                    disabled={!own.some(({ on }) => on)}
                    onClick={() =>
                      set(
                        own.filter(({ on }) => on),
                        false,
                      )
                    }
                  >
                    Clear
                  </TextButton>
                </>
              )
            }
          >
            {own.map((row) => (
              <SkillCard key={row.id} row={row} engine={engine}>
                <SkillLine row={row} title={row.name} onSet={(on) => set([row], on)} />
              </SkillCard>
            ))}
            {yours.length === 0 && (
              <p className="text-ink-3">
                {engine === 'grok'
                  ? 'Your own Grok skills aren’t loaded in this chat.'
                  : `None in your ${nameOf(engine)} setup.`}
              </p>
            )}
          </Section>
        )}
      </div>
    </>
  );
}

function Section({ actions, children, title }: { actions?: ReactNode; children: ReactNode; title: string }) {
  return (
    <section aria-label={title} className="mt-3">
      <h3 className="flex items-center gap-2.5 pb-1 text-ink-2">
        <span className="flex-1">{title}</span>
        {actions}
      </h3>
      {children}
    </section>
  );
}

interface SkillLineProps {
  row: SkillRow;
  title: string;
  onSet: (on: boolean) => void;
}

function SkillLine({ onSet, row: { description, on }, title }: SkillLineProps) {
  return (
    <div title={description} className="flex min-h-[26px] items-center rounded-control px-1 hover:bg-hover">
      <Checkbox checked={on} onChange={onSet}>
        <span className="truncate">{title}</span>
      </Checkbox>
    </div>
  );
}
