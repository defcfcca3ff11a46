import { runTerminalLyrics } from '../server/terminal-lyrics';

// Started by itself as a plain script, without the application around it.
void runTerminalLyrics(process.argv.slice(2));
