/*
 * Draws the reading part of a question: the line with what is asked, and below it the steps and
 * details. Both pieces only show the item they are given and hold no state. Compact items and
 * those that make something keep to one line, and a place in the film becomes a chip only inside a
 * chat.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { use } from 'react';
import { RangeChip } from '../preview/RangeChip.tsx';
import { ChatPlaceContext } from '../../composer/prompt/ReplyContext.ts';

/**
 * A kind that is not listed here gets the effects icon.
 */
const makesIcons: Record<string, IconName> = {
  video: 'film',
  image: 'image',
  music: 'music',
  voice: 'microphone',
  avatar: 'person',
};

/** What is asked, and the place in the film that it is about. */
export function QuestionLine({
  item: { compact, details = [], makes, place, question, subtitle },
}: {
  item: QuestionItem;
}) {
  // On one line the question may be cut off, so its tooltip holds the full question and the
  // details, each on a line of its own.
  const isOneLine = compact || makes !== undefined;
  // Away from the chat there is no film to go to.
  const { end, start } = (use(ChatPlaceContext) && place) ?? {};
  return (
    <div role="status" className="break-words select-text">
      <p className={isOneLine ? 'flex items-center gap-1.5' : ''}>
        {makes && <Icon name={makesIcons[String(makes.kind)] ?? 'effects'} />}
        <b
          title={isOneLine ? [question, ...details].join('\n') : undefined}
          className={`font-strong ${isOneLine ? 'truncate' : ''}`}
        >
          {question}
        </b>{' '}
        {typeof start === 'number' && <RangeChip start={start} end={typeof end === 'number' ? end : undefined} />}
      </p>
      {subtitle && <p className={`text-tool text-ink-2 ${makes ? 'truncate' : ''}`}>{subtitle}</p>}
    </div>
  );
}

/** The steps that would be taken, counted through all apps, then what else there is to know. */
export function ItemDetails({ item: { details = [], stepGroups: groups = [] } }: { item: QuestionItem }) {
  // Counts different apps, not groups: two groups of the same app get no headings.
  const hasHeads = new Set(groups.map(({ app }) => app)).size > 1;
  // Steps in all groups ahead of the given one, so that numbering runs on. With groups of 3 and 2
  // steps, the second list starts at 3 + 1 = 4.
  const before = (count: number) => groups.slice(0, count).reduce((sum, { steps }) => sum + steps.length, 0);
  // Headings take up rows too: 5 steps under 2 apps make 7. No rows means no box, and more than 2
  // give it a minimum height.
  const rows = before(groups.length) + (hasHeads ? groups.length : 0);
  return (
    <>
      {rows > 0 && (
        <div
          tabIndex={0}
          role="group"
          aria-label="Steps"
          className={`max-h-40 overflow-y-auto text-tool select-text ${rows > 2 ? 'min-h-14' : ''}`}
        >
          {groups.map(({ app, steps }, place) => (
            <section key={place}>
              {hasHeads && <h4 className="font-strong">{app}</h4>}
              <ol start={before(place) + 1} className="list-decimal pl-6 wrap-anywhere text-ink-2 marker:text-ink-3">
                {steps.map((step, at) => (
                  <li key={at}>{step}</li>
                ))}
              </ol>
            </section>
          ))}
        </div>
      )}
      {details.length > 0 && (
        <ul className="list-disc pl-4 text-tool break-words text-ink-2 select-text">
          {details.map((detail, place) => (
            <li key={place}>{detail}</li>
          ))}
        </ul>
      )}
    </>
  );
}
