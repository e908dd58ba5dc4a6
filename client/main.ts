import { startApp } from './app/app.ts';

startApp();
