import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';

export function ProjectTile({ project }: { project: RecentProject }) {
  const { name, path, durationSeconds } = project;
  const duration = clockDuration(durationSeconds);
  const poster = posterAddress(project);
  const [failed, setFailed] = useState<string>();
  return (
    <button
      type="button"
      className="group block w-full rounded-panel text-left"
      onClick={() => void navigateTo({ kind: 'project', path })}
    >
      <span className="relative block aspect-video overflow-hidden rounded-panel bg-sunk transition-[filter] group-hover:brightness-105">
        {poster && failed !== poster ? (
          <img
            src={poster}
            alt=""
            loading="lazy"
            decoding="async"
            onError={() => setFailed(poster)}
            className="size-full object-cover"
          />
        ) : (
          <span className="grid size-full place-items-center text-tool text-ink-3">No picture yet</span>
        )}
        {duration && (
          <span className="figures absolute right-1.5 bottom-1.5 rounded-[5px] bg-scrim-film px-1.5 text-micro leading-[18px] font-strong text-film">
            {duration}
          </span>
        )}
      </span>
      <span className="mx-0.5 mt-1.5 block truncate text-tool text-ink-2 group-hover:text-ink">{name}</span>
    </button>
  );
}
