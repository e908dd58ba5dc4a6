import './styles/look.css';
import './styles/page.css';
import { startApp } from './app/app.ts';
import { loadMessages } from './core/language/i18n.ts';

void loadMessages().then(startApp);
