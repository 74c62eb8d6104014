import { alert } from '../../Common/alerts';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { screenOf } from '../../Trading/preferences/voiceCommands';

export interface VoiceCommandScope extends ScreenScope {
  isListening: boolean;
  recognizeSpeech(): Promise<void>;
  getAvailableCommand(): void;
}

/** Opens the screen that the client names. */
export function VoiceCommandCtrl(scope: VoiceCommandScope): void {
  const { State } = ScenaGlobal;
  scope.getAvailableCommand = () => void State.go('Main.AvailableVoiceCmd');
  scope.recognizeSpeech = async () => {
    if (scope.isListening) return;
    const from = State.current.name;
    scope.isListening = true;
    scope.refresh();
    const heard = await listen();
    scope.isListening = false;
    scope.refresh();
    // the client has gone on meanwhile
    if (!heard?.length || State.current.name !== from) return;
    const screen = screenOf(heard, (name) => State.has(name));
    if (screen) void State.openWith(screen, null);
    else alert(heard.join(','));
  };
}

async function listen(): Promise<string[] | undefined> {
  try {
    return await device.speech.listen({ language: 'en-US', prompt: 'Speak now', most: 5 });
  } catch (error) {
    console.warn(`Error message: ${error instanceof Error ? error.message : error}`);
    // who says nothing knows it
    if (!(await device.speech.available())) alert('Speech Recogition not found! :(');
    return undefined;
  }
}
