import { createRoot } from 'react-dom/client';
import './styles/page.css';

createRoot(document.getElementById('root')!).render(<main />);
