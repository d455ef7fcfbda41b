/*
 * Sets the page's colours from the system's light or dark setting, follows later changes, and
 * mounts the review page.
 */
import { createRoot } from 'react-dom/client';
import { ReviewPage } from './ReviewPage.tsx';
import './page.css';

const night = matchMedia('(prefers-color-scheme: dark)');
const root = document.documentElement;
const follow = () => void (root.dataset.chrome = night.matches ? 'night' : 'paper');
night.addEventListener('change', follow);
follow();
root.dataset.lamp = 'low';

createRoot(document.getElementById('root')!).render(<ReviewPage />);
