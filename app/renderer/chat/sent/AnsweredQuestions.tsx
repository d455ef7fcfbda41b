/*
 * Draws what a person answered to an agent's questions, in the look of a sent bubble. Each answer
 * is read once into its parts, which are then shown by sort instead of by question: the files of
 * all answers in one set of tiles, each avatar in a bubble of its own, and the worded answers in
 * one list.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { avatarEngines } from '@vantora/studio-contracts/making/avatarWish.ts';
import { useFace, usePresenters } from '../../making/presenters/usePresenters.ts';
import { MediaTiles } from '../files/MediaTiles.tsx';
import { bubbleLook } from './bubbleLook.ts';
import { readAnswer, type ReadAnswer } from './sentParts.ts';

/** What the person answered the agent, as their own words. */
export function AnsweredQuestions({ asked }: { asked: NonNullable<AgentJob['asked']> }) {
  if (asked.length === 0) return null;
  const answers = asked.map(({ answer, label, parts }) => ({ label, ...readAnswer(answer, parts) }));
  const files = answers.flatMap((answer) => answer.files);
  // Answers made of files or an avatar alone would leave an empty entry in the list. With one
  // question its label stands above the bubble and is kept in the list for screen readers; with
  // two questions, of which one has words, the label shows inside the list.
  const worded = answers.filter(({ words }) => words);
  return (
    <div className="flex flex-col items-end gap-1.5 pb-1.5">
      {files.length > 0 && (
        <div data-answered-files className="w-3/5">
          <MediaTiles files={files} />
        </div>
      )}
      {answers.map(({ avatar }, place) => avatar && <AvatarAnswer key={place} {...avatar} />)}
      {/* The question has gone from the chat by now. */}
      {asked.length === 1 && worded.length === 1 && (
        <p aria-hidden className="-mb-1 max-w-[84%] truncate pr-1 text-micro text-ink-3">
          {worded[0]!.label}
        </p>
      )}
      {worded.length > 0 && (
        <dl data-answered-questions className={`${bubbleLook} flex flex-col gap-1.5 select-text`}>
          {worded.map(({ label, words }, place) => (
            <div key={place}>
              <dt className={asked.length === 1 ? 'sr-only' : 'text-tool text-ink-3'}>{label}</dt>
              <dd className="break-words whitespace-pre-wrap">{words}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}

function AvatarAnswer({ id, look, model, seconds }: NonNullable<ReadAnswer['avatar']>) {
  const { sources } = usePresenters(true);
  // An avatar that no loaded source lists is still drawn, under a general name.
  const known = sources.flatMap(({ avatars }) => avatars).find((one) => one.id === id);
  const src = useFace(id, look);
  // A model missing from the table leaves out the whole second line, length included. A known one
  // with 8 seconds starts with "8 s", and with no seconds it stands alone.
  const made = (avatarEngines as Readonly<Record<string, string>>)[model];
  return (
    <p data-avatar-answer className={`${bubbleLook} flex items-center gap-2`}>
      <span aria-hidden data-answer-face className="h-9 w-7 flex-none overflow-hidden rounded-clip bg-sunk">
        {src && <img alt="" src={src} className="size-full object-cover" />}
      </span>
      <span>
        {known?.name ?? 'This avatar'}
        {made && (
          <span className="figures block text-tool text-ink-3">{seconds ? `${seconds} s · ${made}` : made}</span>
        )}
      </span>
    </p>
  );
}
