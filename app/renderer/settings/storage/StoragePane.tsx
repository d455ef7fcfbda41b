import { DiskUsage } from './DiskUsage.tsx';
import { ProjectsFolderSection } from './ProjectsFolderSection.tsx';

export function StoragePane() {
  return (
    <>
      <ProjectsFolderSection />
      <DiskUsage />
    </>
  );
}
