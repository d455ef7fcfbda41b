import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState, type ReactNode } from 'react';
import { RestyleWarning } from '../cut/RestyleWarning.tsx';
import { Foot } from '../Foot.tsx';

interface AnswerFootProps {
  /** There is an episode already, which can be made again with the answer. */
  again: boolean;
  /** The person has worked on that one. */
  edited: boolean | undefined;
  busy: boolean;
  blocked: string | null;
  /** What saves the first answer, and what makes the episode again. */
  save: string;
  restyle: string;
  onSave: () => void;
  onRestyle: () => void;
  /** The way past the question, the first time. */
  children: ReactNode;
}

/** Below a question about who is who. */
export function AnswerFoot(props: AnswerFootProps) {
  const { again, blocked, busy, children, edited, onRestyle, onSave, restyle, save } = props;
  const [asksAnyway, setAsksAnyway] = useState(false);
  if (asksAnyway) {
    return (
      <RestyleWarning>
        <Button size="tool" kind="line" onClick={onRestyle}>
          {restyle} anyway
        </Button>
        <Button size="tool" onClick={() => setAsksAnyway(false)}>
          Keep my edits
        </Button>
      </RestyleWarning>
    );
  }
  return (
    <Foot>
      <Button
        kind="go"
        busy={busy}
        blocked={blocked}
        onClick={() => {
          if (!again) onSave();
          else if (edited) setAsksAnyway(true);
          else onRestyle();
        }}
      >
        {again ? restyle : save}
      </Button>
      {again ? (
        <Button blocked={blocked} onClick={onSave}>
          Just save
        </Button>
      ) : (
        children
      )}
    </Foot>
  );
}
