import './boot.ts';
import { createRoot } from 'react-dom/client';
import { App } from './App.tsx';
import { hasBridge } from './frame/bridge/desktop.ts';
import { NoBridge } from './frame/NoBridge.tsx';
import { openAddressedProject } from './linkedProject.ts';
import { appParts } from './parts.tsx';
import './styles/page.css';

const root = createRoot(document.getElementById('root')!);
if (hasBridge()) {
  root.render(<App parts={appParts} />);
  void openAddressedProject(appParts.project);
} else {
  root.render(<NoBridge />);
}
