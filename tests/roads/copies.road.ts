import { openRoad } from '../harness';
import { sendTwice } from '../sentTwice';

sendTwice(openRoad(), { path: '/tests/pages/screens.html' });
