/*
 * Places the folder section above the disk usage, which a new key mounts afresh once space was
 * freed.
 */
import { useState } from 'react';
import { DiskUsage } from './DiskUsage.tsx';
import { ProjectsFolderSection } from './ProjectsFolderSection.tsx';

export function StoragePane() {
  const [freed, setFreed] = useState(0);
  return (
    <>
      <ProjectsFolderSection onFreed={() => setFreed(freed + 1)} />
      <DiskUsage key={freed} />
    </>
  );
}
