/** The part of the browser's debugging protocol that the shell speaks: what is asked, and what it answers. */

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface RemoteValue {
  readonly type: string;
  readonly value?: unknown;
  readonly description?: string;
}

export interface ExceptionDetails {
  readonly text: string;
  readonly url?: string;
  readonly lineNumber?: number;
  readonly exception?: RemoteValue;
}

export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly openerId?: string;
}

type Nothing = Record<string, never>;

/** Command name: [parameters, result]. */
export interface Commands {
  'Browser.close': [Nothing, Nothing];
  'Browser.getVersion': [Nothing, { product: string; userAgent: string }];
  'Target.setAutoAttach': [
    { autoAttach: boolean; waitForDebuggerOnStart: boolean; flatten: boolean },
    Nothing,
  ];
  'Target.setDiscoverTargets': [{ discover: boolean }, Nothing];
  'Page.enable': [Nothing, Nothing];
  'Page.navigate': [{ url: string }, { frameId: string; errorText?: string }];
  'Page.captureScreenshot': [{ format: 'png' }, { data: string }];
  'Runtime.enable': [Nothing, Nothing];
  'Runtime.runIfWaitingForDebugger': [Nothing, Nothing];
  'Runtime.evaluate': [
    { expression: string; awaitPromise?: boolean; returnByValue?: boolean; userGesture?: boolean },
    { result: RemoteValue; exceptionDetails?: ExceptionDetails },
  ];
  'Emulation.setDeviceMetricsOverride': [
    { width: number; height: number; deviceScaleFactor: number; mobile: boolean },
    Nothing,
  ];
  'Input.dispatchKeyEvent': [
    {
      type: 'keyDown' | 'keyUp';
      key: string;
      code: string;
      text?: string;
      windowsVirtualKeyCode: number;
    },
    Nothing,
  ];
}

export interface Events {
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo; waitingForDebugger: boolean };
  'Target.detachedFromTarget': { sessionId: string; targetId?: string };
  'Runtime.exceptionThrown': { exceptionDetails: ExceptionDetails };
  'Runtime.consoleAPICalled': { type: string; args: RemoteValue[] };
  'Page.loadEventFired': { timestamp: number };
}
