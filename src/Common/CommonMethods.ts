import { callService, callServiceWithJson, type ServiceResponse } from './service';

export type ReplyHandler = (reply: ServiceResponse) => void;

/** The shared helper object, `Global.CommonMethods`. */
export class fn_CommonMethods {
  /**
   * A call whose caller only cares for replies: nothing runs after a failure, while offline or when the
   * session has ended. Use `callService` wherever a mark, a loader or a spinner waits for the outcome.
   */
  AjaxCall(
    serviceUrl: string,
    method: string,
    requestText: string,
    success?: ReplyHandler | null,
    error?: unknown,
    _asynchronous?: boolean,
  ): void {
    void callService(serviceUrl, method, requestText).then((result) => {
      if (result.outcome === 'reply') success?.(result.reply);
      else if (
        result.outcome === 'failed' &&
        method === 'GetModuleVersionInfoForApps' &&
        typeof error === 'function'
      )
        error();
    });
  }

  AjaxCallForJSON(
    serviceUrl: string,
    method: string,
    jsonText: string,
    success?: ReplyHandler | null,
    _error?: unknown,
    _asynchronous?: boolean,
    _dataType?: unknown,
    _sessionToken?: string,
  ): void {
    void callServiceWithJson(serviceUrl, method, jsonText).then((result) => {
      if (result.outcome === 'reply') success?.(result.reply);
    });
  }
}
