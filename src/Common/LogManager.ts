import { Global } from './Global';

/** Sends failure lines and traffic records to the broker; nothing is kept on the device. */
export class fn_LogManager {
  WriteLog(message: unknown, functionName: string, fileName: string, infoFlag = ''): void {
    const line = `MESSAGE=${message}|FUNCTIONNAME=${functionName}|FILENAME=${fileName}|INFOFLAG=${infoFlag}`;
    post('LogError', line.replace(/[:()_]/g, ''));
  }

  WriteCMOTLog(text?: string): void {
    post('LogCMOTRequest', text ?? '');
  }

  WriteBQAPILog(text?: string): void {
    post('LogBQBackOfficeRequest', text ?? '');
  }
}

function post(method: string, text: string): void {
  fetch(Global.URL_TESSVALWCF + method, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ strRequest: text }),
  }).catch(() => {
    // a lost log line has nowhere else to go
  });
}
