/*
 * Starts the renderer. With the desktop bridge there, it binds the host, draws the app and opens
 * an addressed project; without it, it draws NoBridge alone. boot.ts is imported first because
 * modules run in the order of their imports.
 */
import './boot.ts';
import { createRoot } from 'react-dom/client';
import { App } from './App.tsx';
import { hasBridge } from './frame/bridge/desktop.ts';
import { NoBridge } from './frame/NoBridge.tsx';
import { resend } from './composer/send/resend.ts';
import { bindAppHost } from './frame/hosts/hosts.ts';
import { refreshProjects } from './frame/project/recentProjects.ts';
import { openAddressedProject } from './frame/project/linkedProject.ts';
import { appParts } from './parts.tsx';
import './page.css';

const root = createRoot(document.getElementById('root')!);
if (hasBridge()) {
  bindAppHost({ resend });
  // Home's list is on its way while the first picture is drawn.
  void refreshProjects();
  root.render(<App parts={appParts} />);
  void openAddressedProject(appParts.project);
} else {
  root.render(<NoBridge />);
}
