import { type ReactNode, useState } from 'react';
import { classNames } from '../classNames.ts';
import { FoldButton } from './FoldButton.tsx';

interface FoldProps {
  label: string;
  /** From the start. */
  open?: boolean | undefined;
  /** For the line that is always there. */
  className?: string;
  children: ReactNode;
}

/** What few people need, behind one line. */
export function Fold({ children, className, label, open = false }: FoldProps) {
  const [isOpen, setOpen] = useState(open);
  return (
    <div>
      <div className={classNames(className)}>
        <FoldButton open={isOpen} onClick={() => setOpen(!isOpen)}>
          {label}
        </FoldButton>
      </div>
      {isOpen && children}
    </div>
  );
}
