/*
 * Gathers what the start sheet needs for a film that follows a reference video and hands it to
 * StartBar in parts: the top, the chips, the tool, what is lacking and what stands beside the go
 * button. Until a source can be shown, or while it is being changed, the top is SourceField; after
 * that it is the frames, the sentence and the added files. Lane, questions and facts are worked
 * out from the setup store at each render; only the rewriting flag and the preview words are kept
 * here. The go button and “Ask me first” both end in startSetup.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useEffect, useState } from 'react';
import { typedWords } from '../../composer/references/promptReference.ts';
import { AssetsDrop } from '../start/AssetsDrop.tsx';
import { StartBar } from '../start/StartBar.tsx';
import { useStart } from '../start/startStore.ts';
import { AddedFiles } from './AddedFiles.tsx';
import { ImproveWords } from './ImproveWords.tsx';
import { questionsFor } from './questionsNow.ts';
import { ReferenceIntro } from './ReferenceIntro.tsx';
import { ReferenceFrames } from './ReferenceFrames.tsx';
import { useReading } from './readings.ts';
import { laneOf, needsCamera } from './setup.ts';
import { factsOf, setupActions, takeDropped, useSetup } from './setupStore.ts';
import { SetupChips, SetupSum } from './SetupChips.tsx';
import { SetupSentence } from './SetupSentence.tsx';
import { SourceField } from './SourceField.tsx';
import { startSetup } from './startSetup.ts';
import { useOwnSide, useSource } from './useSource.ts';

/**
 * Chosen files go through the same takeDropped as the ones handed to the bar, so both ways in
 * follow the same rules.
 */
const choose = () => void chooseFiles().then(takeDropped);

/** Begins with a video of somebody else's that the film shall be like. */
export function ReferencePanel() {
  const setup = useSetup();
  const { changing, error, idea, missing, source, starting, swaps } = setup;
  const found = useReading(source);
  const shown = useSource();
  const [isRewriting, setRewriting] = useState(false);
  // While this is not null it stands in the field instead of the idea. The stored idea stays as it
  // was until onIdea or typing changes it.
  const [preview, setPreview] = useState<string | null>(null);
  useOwnSide();
  const isSeen = useStart(({ way }) => way === 'reference');
  // The reading is spread last, so the one from useReading wins over a reading that factsOf might
  // bring.
  const facts = { ...factsOf(source), reading: found.reading };
  const lane = laneOf(setup, facts);
  // Without a source there is nothing to ask about. The video facts come from ReferencePreview
  // once its metadata has loaded, so they can arrive after the first render.
  const questions = source ? questionsFor(setup, facts, setup.video) : [];
  // More than the foot has room for get a line of their own.
  const isLong = questions.length > 2;
  // While the person looks for another reference the old source stays in the store, so a source
  // alone is not enough to show it.
  const isShown = source !== null && !changing && shown !== null;
  // Only the first gap is told, as a pair of field and words. The source is left out because
  // SourceField tells that one itself.
  const [lacking] = [...missing].filter(([field]) => field !== 'source');
  // True only when the person brings nothing of their own: nobody on camera, no typed words, no
  // swaps, no assets. One swap and no assets already make 1, and it is no copy any more.
  const isCopy =
    isShown &&
    !needsCamera(lane, facts) &&
    typedWords(idea) === '' &&
    Object.keys(swaps).length + setup.assets.length === 0;
  // Follows the nudge number and not the missing fields, so a change in what is missing does not
  // scroll by itself. At 0 nothing moves.
  useEffect(() => {
    // What was missing is brought before the person's eyes, at every press anew.
    if (setup.nudge > 0) document.querySelector('[data-reference-lacks]')?.scrollIntoView({ block: 'nearest' });
  }, [setup.nudge]);

  return (
    <div data-reference-panel className="contents">
      {isSeen && <ReferenceIntro />}
      <AssetsDrop title="Add your own assets," line="footage, or brand" onChoose={choose} />
      <StartBar
        label="What is your film about?"
        placeholder={
          isShown && lane === 'copy' && setup.camera === 'copy'
            ? 'Cut the pauses, keep it under 30 seconds.'
            : 'Then say what yours is about.'
        }
        words={preview ?? idea}
        rewriting={isRewriting}
        starting={starting}
        error={error}
        waiting={null}
        onChange={(words) => {
          // The preview wins over the idea in the field, so it has to go first, or typed words
          // would stay hidden behind it.
          setPreview(null);
          setupActions.change({ idea: words });
        }}
        onGo={() => void startSetup()}
        files={{ choose, take: (files) => void takeDropped(files) }}
        top={
          isShown ? (
            <>
              <ReferenceFrames found={found} shown={shown} />
              <SetupSentence facts={facts} shown={shown} />
              <AddedFiles field="assets" />
            </>
          ) : (
            <SourceField />
          )
        }
        chips={isShown && !isLong && <SetupChips questions={questions} />}
        tool={
          (source ?? typedWords(idea)) && !starting ? (
            <ImproveWords
              idea={idea}
              reference={found.reading?.title ?? shown?.name ?? ''}
              path={setup.camera === 'copy' ? 'footage' : 'copy'}
              onIdea={(words) => setupActions.change({ idea: words })}
              onWriting={setRewriting}
              onPreview={setPreview}
            />
          ) : null
        }
        lacks={
          <>
            {lacking && (
              <p role="alert" data-reference-lacks className="flex-none px-1.5 pb-1.5 text-read text-waiting">
                {lacking[1]}
              </p>
            )}
            {isShown && isLong && <SetupChips questions={questions} />}
          </>
        }
        follows={{
          isCopy,
          besideGo: isShown && (
            <span className="ml-auto flex items-center gap-3 narrow:gap-0">
              <TextButton
                className="text-tool whitespace-nowrap"
                disabled={starting}
                onClick={() => void startSetup({ asksFirst: true })}
              >
                Ask me first
              </TextButton>
              <SetupSum questions={questions} />
            </span>
          ),
        }}
      />
    </div>
  );
}
