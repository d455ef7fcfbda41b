import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { correction, generate } from 'lean-qr';
import { toSvgPath } from 'lean-qr/extras/svg';
import { useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

interface PhoneTakeProps {
  project: Folder;
  onTaken: (take: { project: Folder; footage: ProjectPath }) => void;
  onCancel: () => void;
}

const pauseMs = 2_000;

/** The phone follows a code, records, and the take comes into the project. */
export function PhoneTake({ onCancel, onTaken, project }: PhoneTakeProps) {
  const [code, setCode] = useState<{ code: string; path: string; size: number }>();
  const [error, setError] = useState<string>();
  useEffect(() => {
    let isOver = false;
    const follow = async () => {
      const begun = await desktop.avatars.phoneCode({ lang: navigator.language });
      if ('at' in begun) throw new Error(begun.message);
      const drawn = generate(begun.url, { minCorrectionLevel: correction.M });
      if (isOver) return;
      setCode({ code: begun.code, path: toSvgPath(drawn), size: drawn.size });
      for (const end = Date.now() + begun.seconds * 1000; !isOver && Date.now() < end;) {
        await new Promise((settle) => setTimeout(settle, pauseMs));
        const now = isOver ? undefined : await desktop.avatars.phoneStatus({ code: begun.code });
        if (!now || ('state' in now && now.state !== 'done' && now.state !== 'ended')) continue;
        if ('at' in now || now.state === 'ended') break;
        const take = await desktop.avatars.phoneTake({ projectPath: project, code: begun.code });
        if ('at' in take) throw new Error(take.message);
        if (!isOver) onTaken({ project, footage: take.relPath });
        return;
      }
      if (!isOver) setError('The code has ended. Ask for a new one.');
    };
    follow().catch((failure: unknown) => isOver || setError(failureSentence(failure)));
    return () => {
      isOver = true;
    };
  }, [onTaken, project]);
  return (
    <div data-phone-take={code?.code} className="grid justify-items-center gap-3">
      {error ? (
        <p role="alert" className="text-failed">
          {error}
        </p>
      ) : code ? (
        <svg
          role="img"
          aria-label="Code for your phone"
          viewBox={`-3 -3 ${code.size + 6} ${code.size + 6}`}
          // Phones read dark signs on light ground alone.
          className="size-48 rounded-[8px] bg-white text-black"
          shapeRendering="crispEdges"
        >
          <path d={code.path} fill="currentColor" />
        </svg>
      ) : (
        <p className="animate-late py-10 text-ink-2">Asking for a code…</p>
      )}
      <p className="text-center text-read text-ink-2">Point your phone’s camera at it, and record yourself there.</p>
      <Button size="home" onClick={onCancel}>
        Back
      </Button>
    </div>
  );
}
