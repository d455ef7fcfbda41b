import { classNames } from '@vantora/kit/classNames.ts';
import type { ReactNode, Ref } from 'react';

interface ToldProps {
  title?: ReactNode;
  /** `waiting` asks the person before something of theirs is lost. */
  tone?: 'plain' | 'waiting' | 'failed';
  actions?: ReactNode;
  children?: ReactNode;
  className?: string;
  ref?: Ref<HTMLElement>;
}

const tones = { plain: 'bg-hover', failed: 'bg-hover', waiting: 'bg-waiting-soft text-waiting' };

/** Something that the column has to say, with the ways on from there. */
export function Told({ actions, children, className, title, tone = 'plain', ...marks }: ToldProps) {
  return (
    <section
      {...marks}
      role={tone === 'plain' ? 'status' : 'alert'}
      className={classNames(
        'mb-3 flex flex-col gap-1 rounded-panel py-3 pr-3 pl-3.5 text-tool',
        tones[tone],
        className,
      )}
    >
      {title && <p className={classNames('font-strong', tone === 'failed' && 'text-failed')}>{title}</p>}
      {children}
      {actions && <div className="mt-1.5 -ml-1 flex flex-wrap gap-1">{actions}</div>}
    </section>
  );
}

/** Why an act of the person came to nothing. */
export const Problem = ({ children }: { children: ReactNode }) =>
  children ? (
    <p role="alert" className="my-2 text-tool text-failed select-text">
      {children}
    </p>
  ) : null;
