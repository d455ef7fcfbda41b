import { useRef } from 'react';
import { FileButton } from '../../composer/FileButton.tsx';
import { projectMentions } from '../../composer/mentions/mentions.ts';
import { PromptBox, type PromptHandle } from '../../composer/prompt/PromptBox.tsx';
import { AttachmentStrip } from '../../composer/staged/AttachmentStrip.tsx';
import { PeekingZibbo } from './PeekingZibbo.tsx';
import { startFilm } from './startFilm.ts';
import { holdFiles, useStart } from './startStore.ts';

const write = (words: string) => useStart.setState({ words });

/** The sheet on which a film is described. */
export function PromptSheet() {
  const words = useStart((start) => start.words);
  const prompt = useRef<PromptHandle>(null);
  return (
    <div className="relative flex min-h-[200px] flex-[0_1_420px] flex-col">
      <PeekingZibbo />
      <div className="flex min-h-0 flex-1 flex-col rounded-sheet bg-raised p-3.5 shadow-sheet">
        <div className="flex-none">
          <AttachmentStrip words={words} onChange={write} fileAddress={noAddress} size="home" />
        </div>
        <div className="min-h-0 flex-1 px-1.5 py-3.5 text-prompt">
          <PromptBox
            ref={prompt}
            autoFocus
            label="What is the film about?"
            placeholder="Say what the film is about, how long it is, and what it should feel like."
            sendKey="Mod-Enter"
            value={words}
            onChange={write}
            onSend={() => void startFilm()}
            onFiles={holdFiles}
            mentions={async () => projectMentions()}
          />
        </div>
        <div className="-mx-1 -mb-1 flex items-center gap-0.5">
          <FileButton size={18} onFiles={(files) => prompt.current!.insertTokens(holdFiles(files))} />
        </div>
      </div>
    </div>
  );
}

/** Its files are in no project yet. */
const noAddress = () => undefined;
