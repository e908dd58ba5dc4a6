import './styles/look.css';
import './styles/page.css';
import { startApp } from './app/app.ts';

startApp();
