/*
 * Puts the drop area, the recordings and the words for a new film together. Picked and dropped
 * files both go through `takeRecordings`, and the bar starts the film with `startFromRecordings`.
 * The draft is in the `useRecordingStart` store, so it outlasts this component.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { AssetsDrop } from '../start/AssetsDrop.tsx';
import { StartBar } from '../start/StartBar.tsx';
import { RecordingList } from './RecordingList.tsx';
import { startFromRecordings, takeRecordings, useRecordingStart } from './recordingStart.ts';

/**
 * An empty choice stops here, since `takeRecordings` would clear the shown error even for no
 * files. `accept` only narrows the picker; the files are sorted out by name afterwards.
 */
const choose = () =>
  void chooseFiles({ accept: 'video/*,audio/*' }).then((files) => files.length > 0 && takeRecordings(files, 'picker'));

/** Begins with what was filmed or recorded; words are welcome, not needed. */
export function RecordingPanel() {
  const { error, recordings, starting, words } = useRecordingStart();
  // Without a label the placeholder offers no agent and begins with "Leave this empty".
  const agent = useAgentChoice((choice) => engineInUse(choice, null)?.label);
  return (
    <>
      <AssetsDrop title="Add your recordings," line="video or sound" onChoose={choose} />
      <StartBar
        label="What is to be done with the recordings?"
        placeholder={`${agent ? `Have ${agent} cut the pauses and keep the best takes, or leave` : 'Leave'} this empty, and edit the words yourself.`}
        words={words}
        starting={starting}
        error={error}
        waiting={recordings.length > 0 ? null : 'Add a recording first'}
        onChange={(next) => useRecordingStart.setState({ words: next, error: null })}
        onGo={() => void startFromRecordings()}
        top={<RecordingList recordings={recordings} />}
        files={{ choose, take: (files) => takeRecordings(files, 'drop') }}
      />
    </>
  );
}
