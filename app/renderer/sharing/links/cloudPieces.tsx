/*
 * Holds the frame and the picture that the cloud lists share. The section puts a heading, a count
 * and an action above its children; the thumb shows a picture, or what stands in for it, with room
 * for controls laid over it.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { PictureOrInitial } from '../cloud/PictureOrInitial.tsx';

interface CloudSectionProps extends Omit<ComponentPropsWithRef<'section'>, 'title'> {
  title: string;
  count?: ReactNode;
  /** At the right end of the heading. */
  action?: ReactNode;
}

export function CloudSection({ action, children, count, title, ...rest }: CloudSectionProps) {
  // `rest` comes after the label and before the class: a caller can replace the aria-label, but
  // not the margin.
  return (
    <section aria-label={title} {...rest} className="mb-9">
      <h2 className="mb-2 flex min-h-control items-center gap-2 font-strong">
        {title}
        <span className="figures flex-1 text-tool font-normal text-ink-3">{count}</span>
        {action}
      </h2>
      {children}
    </section>
  );
}

interface ProjectThumbProps {
  src?: string | null | undefined;
  /** Where the project lies on this computer, which has a picture of it too. */
  path?: Folder | undefined;
  title: string;
  className?: string;
  /** Over the picture. */
  children?: ReactNode;
}

export function ProjectThumb({ children, className, path, src, title }: ProjectThumbProps) {
  const { projects } = useRecentProjects();
  // Needed where `src` is missing or empty: the poster of the recent project with the same folder
  // is used then, and without one only the title is left to draw from.
  const here = path ? projects.find((project) => project.path === path) : undefined;
  return (
    <span className={classNames('relative block aspect-video flex-none overflow-hidden bg-sunk', className)}>
      <PictureOrInitial picture={src || (here && posterAddress(here))} title={title} />
      {children}
    </span>
  );
}
