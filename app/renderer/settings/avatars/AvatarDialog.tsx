/*
 * Leads from a photo or recording to an avatar: pick a source, review it with a name and consent,
 * then see what came of it. The dialog is open while the ask store holds an answer function, and
 * that function ends the ask, with the avatar or with null when the dialog is closed. Steps holds
 * the place in the flow, and Review does the making through the desktop bridge.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import type { AvatarProgress } from '@vantora/studio-contracts/bridge/areas/avatars.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useState } from 'react';
import { signInFor } from '../../account/signInFor.ts';
import { useWhoPays } from '../../account/whoPays.ts';
import { CameraTake, takeKinds } from '../../chat/questions/CameraTake.tsx';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { useProject } from '../../frame/project/projectSession.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { useAvatarAsk } from '../../making/presenters/ownAvatars.ts';
import { PhoneTake } from './PhoneTake.tsx';

/**
 * A camera take or a chosen file is held in memory, while a phone take is named by its project and
 * path. Code below tells them apart by whether "file" is there.
 */
type Footage = { file: File } | { project: Folder; footage: ProjectPath };
/**
 * Footage and avatar live inside the steps that need them, so a review without footage cannot be
 * expressed.
 */
type Step =
  | { at: 'choosing' }
  | { at: 'photo' | 'video' | 'phone' }
  | { at: 'review'; footage: Footage }
  | { at: 'made'; avatar: AvatarProgress & { name: string } };

/** From a photo or a recording to a presenter, with the consent of whoever is in it. */
export function AvatarDialog() {
  // The function doubles as the open flag. Since Steps is mounted only while there is one, each
  // new ask starts again at choosing.
  const answer = useAvatarAsk((state) => state.answer);
  return (
    <Dialog
      open={answer !== null}
      onOpenChange={(open) => !open && answer?.(null)}
      title="New avatar"
      description="Whoever is in it agrees on a page of Zentrik before it speaks."
    >
      {answer && <Steps onEnd={answer} />}
    </Dialog>
  );
}

function Steps({ onEnd }: { onEnd: NonNullable<ReturnType<typeof useAvatarAsk.getState>['answer']> }) {
  const [step, setStep] = useState<Step>({ at: 'choosing' });
  const project = useProject();
  // Kept the same between renders, as is the way back, so the camera and phone parts are not
  // handed new callbacks whenever this draws.
  const review = useCallback((footage: Footage) => setStep({ at: 'review', footage }), []);
  const back = useCallback(() => setStep({ at: 'choosing' }), []);
  switch (step.at) {
    // One case for both, since the step's name is also the kind of take. Ending without a file
    // leads back to the choice.
    case 'photo':
    case 'video':
      return (
        <div className="pt-4">
          <CameraTake kind={step.at} onEnd={(file) => (file ? review({ file }) : back())} />
        </div>
      );
    case 'phone':
      // The phone stores its take in the project, so this needs one; the button that leads here is
      // likewise shown only with a project.
      return (
        <div className="pt-4">{project && <PhoneTake project={project.path} onTaken={review} onCancel={back} />}</div>
      );
    case 'review':
      return <Review footage={step.footage} onBack={back} onMade={(avatar) => setStep({ at: 'made', avatar })} />;
    case 'made': {
      // An address for consent means that the avatar must still wait for a person. Without one,
      // the service's message is shown if there is any, else that it is ready. Done hands over the
      // group as the avatar's id in either case.
      const { consentUrl, group, message, name } = step.avatar;
      return (
        <div className="grid gap-3 pt-4">
          <p>
            {consentUrl
              ? `${name} speaks once whoever is in it has agreed. You are told when it is ready.`
              : (message ?? `${name} is ready.`)}
          </p>
          <div className="flex justify-end gap-2">
            {consentUrl && (
              <Button size="home" onClick={() => window.open(consentUrl, '_blank', 'noopener')}>
                Open the page of consent
              </Button>
            )}
            <Button kind="solid" size="home" onClick={() => onEnd({ t: 'avatar', id: group, name })}>
              Done
            </Button>
          </div>
        </div>
      );
    }
    // Nothing is returned here: this step leaves the switch and draws the list of sources below.
    case 'choosing':
  }

  async function choose() {
    // Only the first file counts. With none chosen the step does not change.
    const [file] = await chooseFiles({ accept: 'image/png,image/jpeg,video/*' });
    if (file) review({ file });
  }
  const way = 'flex h-row w-full items-center gap-2.5 rounded-control px-2 text-left hover:bg-hover active:bg-press';
  return (
    <div className="-mx-2 grid pt-3">
      {(['photo', 'video'] as const).map((kind) => (
        <button
          key={kind}
          type="button"
          {...takeKinds[kind].mark}
          onClick={() => setStep({ at: kind })}
          className={way}
        >
          <Icon name={takeKinds[kind].icon} />
          {takeKinds[kind].label}
        </button>
      ))}
      {project && (
        <button type="button" onClick={() => setStep({ at: 'phone' })} className={way}>
          <Icon name="phone" />
          Record with your phone
        </button>
      )}
      <button type="button" onClick={() => void choose()} className={way}>
        <Icon name="folder" />
        Choose a photo or video
      </button>
    </div>
  );
}

interface ReviewProps {
  footage: Footage;
  onBack: () => void;
  onMade: (avatar: AvatarProgress & { name: string }) => void;
}

/**
 * Counted after trimming: 64 letters pass, and 65 show the error and block the button.
 */
const longestName = 64;

/** Name it, and say that the one in it agrees. */
function Review({ footage, onBack, onMade }: ReviewProps) {
  const [name, setName] = useState('');
  const [consent, setConsent] = useState(false);
  const [state, setState] = useState<{ busy: boolean; error?: string }>({ busy: false });
  // Undefined until the price has come. If asking for it fails it stays so, and the cost is left
  // out without holding up the form.
  const [credits, setCredits] = useState<number>();
  const paying = useWhoPays('avatar');
  useEffect(() => void desktop.avatars.price().then(setCredits, () => undefined), []);
  const called = name.trim();
  // Being busy counts as not ready, so a second submit cannot start another avatar while one is
  // being made.
  const isReady = consent && called !== '' && called.length <= longestName && !state.busy;

  // The order matters: readiness first, then signing in, then who pays, and only then the upload.
  // Leaving at one of the first three steps keeps the name, the consent and the footage for
  // another try.
  async function make() {
    if (!isReady || !(await signInFor('make an avatar'))) return;
    // A need means that a key must be given first. The attempt ends here and does not go on by
    // itself.
    if (paying && 'need' in paying) return openKeyAsk({ from: 'avatars', goOn: false });
    setState({ busy: true });
    try {
      // A file from this page is sent as its bytes and type. A phone take is already on disk, so
      // its project and path are enough.
      const what =
        'file' in footage
          ? { bytes: new Uint8Array(await footage.file.arrayBuffer()), type: footage.file.type }
          : footage;
      const made = await desktop.avatars.create({ name: called, consent, ...what });
      // Success needs a group and a state that is neither failed nor gone. Busy is not reset then,
      // because the next step replaces this form; every other answer frees the form and shows its
      // message.
      if ('group' in made && made.state !== 'failed' && made.state !== 'gone') return onMade({ ...made, name: called });
      setState({ busy: false, error: made.message });
    } catch (failure) {
      // Reading the file or calling the bridge may throw as well, and the form must not stay busy
      // after that.
      setState({ busy: false, error: failureSentence(failure) });
    }
  }
  return (
    <form
      data-avatar-review
      className="grid gap-3 pt-4"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void make();
      }}
    >
      {'file' in footage ? <FilePreview file={footage.file} /> : <TakePreview path={footage.footage} />}
      <Field
        aria-label="Name of the avatar"
        placeholder="What it is called"
        size="home"
        value={name}
        disabled={state.busy}
        error={called.length > longestName ? `A name has ${longestName} letters at most.` : undefined}
        onChange={({ target }) => setName(target.value)}
      />
      <Checkbox checked={consent} disabled={state.busy} onChange={setConsent}>
        This is me, or they agree, and Zentrik may copy them
      </Checkbox>
      {state.error && (
        <p role="alert" className="text-read text-failed">
          {state.error}
        </p>
      )}
      <div className="flex items-center gap-2">
        <Button size="home" disabled={state.busy} onClick={onBack}>
          Back
        </Button>
        <span className="flex-1" />
        {credits !== undefined && (
          <span className="figures text-read text-ink-2">
            {costWords(credits, paying && 'payer' in paying ? paying.payer : 'plan')}
          </span>
        )}
        <Button kind="go" size="home" type="submit" busy={state.busy} disabled={!state.busy && !isReady}>
          {state.busy ? 'Making the avatar' : 'Make the avatar'}
        </Button>
      </div>
    </form>
  );
}

/**
 * The address keeps the file's data alive until it is revoked, so each file gets one of its own,
 * given up when the file changes or the preview goes.
 */
function FilePreview({ file }: { file: File }) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(file);
    // Set just after the effect, not within it; until then Preview draws its empty box.
    queueMicrotask(() => setAddress(made));
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return <Preview address={address} isPicture={file.type.startsWith('image/')} />;
}

/** What the phone has recorded lies in the project. */
function TakePreview({ path }: { path: ProjectPath }) {
  const addressOf = useFileAddress(useProject()?.id ?? '');
  // There is no File with a type here, so the path tells picture from video.
  return <Preview address={addressOf(path)} isPicture={kindOf(path) === 'image'} />;
}

function Preview({ address, isPicture }: { address: string | undefined; isPicture: boolean }) {
  const look = 'max-h-56 w-full rounded-[8px] bg-sunk object-contain';
  // As high as the preview may grow, so the form below does not jump down when the picture
  // arrives.
  if (!address) return <div className="h-56" />;
  return isPicture ? (
    <img alt="What the avatar is made of" src={address} className={look} />
  ) : (
    <video controls playsInline aria-label="What the avatar is made of" src={address} className={look} />
  );
}
