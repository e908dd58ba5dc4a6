import './styles/look.css';
import './styles/page.css';
import { startApp } from './app/app.ts';
import { loadTexts } from './core/language/i18n.ts';

void loadTexts().then(startApp);
