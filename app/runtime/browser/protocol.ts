/** The part of the browser's debugging protocol that the shell uses. */

export interface RemoteValue {
  /**
   * The JavaScript type as `typeof` gives it, such as "object" for null too.
   */
  readonly type: string;
  /**
   * Missing for undefined, and for objects unless the evaluation asked for `returnByValue`.
   */
  readonly value?: unknown;
  readonly description?: string;
}

/**
 * For a thrown error `text` is often no more than "Uncaught"; the message and stack are then in
 * `exception.description`.
 */
export interface ExceptionDetails {
  readonly text: string;
  readonly exception?: RemoteValue;
}

/**
 * Arrives with Target.attachedToTarget. `targetId` names the page or worker itself, as
 * Target.closeTarget expects it, while the `sessionId` beside it names only the connection to it.
 */
export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  /**
   * Set if another target opened this one, for example with window.open.
   */
  readonly openerId?: string;
}

/**
 * Used both to read and to set a window. A field left out when setting stays as it is. The browser
 * refuses a state other than normal together with a position or size, which is why Placement sends
 * the two in separate commands.
 */
export interface WindowBounds {
  /**
   * May be negative, on a screen to the left of the primary one.
   */
  readonly left?: number;
  readonly top?: number;
  readonly width?: number;
  readonly height?: number;
  readonly windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

/**
 * Allows only an empty object, so a command without parameters is still sent with `{}` and a stray
 * property is a type error. The plain type `{}` would let nearly anything through.
 */
type Nothing = Record<string, never>;

/** Bytes allocated by a function itself, and the functions that it called. */
export interface AllocationNode {
  /**
   * Does not include the callees. A node of 100 bytes with two leaf children of 30 and 20 stands
   * for 150 in total, so a total needs a walk through the whole tree.
   */
  readonly selfSize: number;
  readonly children: readonly AllocationNode[];
}

/** An element as a screen reader sees it. */
export interface AccessibilityNode {
  /**
   * Ignored nodes are in the full list as well, so a reader of the tree has to skip them.
   */
  readonly ignored: boolean;
  readonly role?: { readonly value: string };
  readonly name?: { readonly value: string };
}

/** Command name: [parameters, result]. */
export interface Commands {
  'Accessibility.getFullAXTree': [Nothing, { nodes: readonly AccessibilityNode[] }];
  'Browser.close': [Nothing, Nothing];
  'Browser.getVersion': [Nothing, { product: string }];
  'Browser.getWindowForTarget': [Nothing, { windowId: number; bounds: WindowBounds }];
  'Browser.setWindowBounds': [{ windowId: number; bounds: WindowBounds }, Nothing];
  'Browser.setContentsSize': [{ windowId: number; width: number; height: number }, Nothing];
  /** Grants these permissions to the origin and denies all others. */
  'Browser.grantPermissions': [{ permissions: readonly string[]; origin: string }, Nothing];
  /** Process id and CPU seconds of each process of the browser. */
  'SystemInfo.getProcessInfo': [Nothing, { processInfo: { id: number; type: string; cpuTime: number }[] }];
  'Storage.setCookies': [
    { cookies: { name: string; value: string; url: string; httpOnly: boolean; sameSite: 'Strict' }[] },
    Nothing,
  ];
  'Target.setAutoAttach': [
    { autoAttach: boolean; waitForDebuggerOnStart: boolean; flatten: boolean },
    Nothing,
  ];
  'Target.closeTarget': [{ targetId: string }, Nothing];
  'Target.openDevTools': [{ targetId: string }, Nothing];
  'Page.enable': [Nothing, Nothing];
  'Page.setLifecycleEventsEnabled': [{ enabled: boolean }, Nothing];
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string; worldName?: string }, { identifier: string }];
  'Page.navigate': [{ url: string }, { frameId: string; loaderId?: string; errorText?: string }];
  'Page.reload': [Nothing, Nothing];
  'Page.resetNavigationHistory': [Nothing, Nothing];
  'Page.close': [Nothing, Nothing];
  'Page.crash': [Nothing, Nothing];
  'Page.bringToFront': [Nothing, Nothing];
  'Page.handleJavaScriptDialog': [{ accept: boolean }, Nothing];
  'Page.captureScreenshot': [{ format: 'png' | 'jpeg' }, { data: string }];
  'Page.setInterceptFileChooserDialog': [{ enabled: boolean }, Nothing];
  'DOM.setFileInputFiles': [{ files: readonly string[]; backendNodeId: number }, Nothing];
  'HeapProfiler.collectGarbage': [Nothing, Nothing];
  'Runtime.getHeapUsage': [Nothing, { usedSize: number }];
  'Tracing.start': [{ transferMode: 'ReportEvents'; traceConfig: { includedCategories: string[] } }, Nothing];
  'Tracing.end': [Nothing, Nothing];
  'HeapProfiler.startSampling': [
    {
      /**
       * Average number of bytes between two samples. The sizes in the profile are therefore
       * estimates; a smaller interval makes them more exact but slows the page.
       */
      samplingInterval: number;
      /**
       * Without these two flags the profile holds only objects that are still alive at the end,
       * which shows leaks but not how much short-lived garbage was made.
       */
      includeObjectsCollectedByMajorGC: boolean;
      includeObjectsCollectedByMinorGC: boolean;
    },
    Nothing,
  ];
  'HeapProfiler.stopSampling': [Nothing, { profile: { head: AllocationNode } }];
  'Runtime.enable': [Nothing, Nothing];
  'Runtime.runIfWaitingForDebugger': [Nothing, Nothing];
  'Runtime.addBinding': [{ name: string; executionContextName?: string }, Nothing];
  'Runtime.evaluate': [
    {
      expression: string;
      /**
       * The `id` from Runtime.executionContextCreated. Without it the expression runs in the
       * page's main world. A navigation ends the context, and its id with it.
       */
      contextId?: number;
      /**
       * Without this, a promise is returned as an object and not as the value it resolves to.
       */
      awaitPromise?: boolean;
      /**
       * Sends the result as JSON in `value`; otherwise an object comes back only as a reference.
       */
      returnByValue?: boolean;
      /**
       * Lets the expression use what browsers allow only after a click or key press, such as
       * entering full screen.
       */
      userGesture?: boolean;
    },
    { result: RemoteValue; exceptionDetails?: ExceptionDetails },
  ];
  'Fetch.enable': [{ patterns: { urlPattern: string; resourceType: 'Document' }[] }, Nothing];
  'Fetch.continueRequest': [{ requestId: string }, Nothing];
  'Fetch.failRequest': [{ requestId: string; errorReason: 'Aborted' }, Nothing];
  'Performance.enable': [{ timeDomain: 'threadTicks' }, Nothing];
  'Performance.getMetrics': [Nothing, { metrics: readonly { name: string; value: number }[] }];
  'Emulation.setDeviceMetricsOverride': [
    { width: number; height: number; deviceScaleFactor: number; mobile: boolean },
    Nothing,
  ];
  'Emulation.setDefaultBackgroundColorOverride': [
    { color: { r: number; g: number; b: number; a: number } },
    Nothing,
  ];
  'Emulation.setEmulatedMedia': [{ features: { name: string; value: string }[] }, Nothing];
  'Input.dispatchKeyEvent': [
    {
      type: 'keyDown' | 'keyUp';
      key: string;
      /**
       * The physical key, whereas `key` is what it produces: on a French keyboard the code "KeyQ"
       * gives the key "a".
       */
      code: string;
      /**
       * The character to be typed. Without it the page gets the key event but no text is entered.
       */
      text?: string;
      windowsVirtualKeyCode: number;
      autoRepeat?: boolean;
    },
    Nothing,
  ];
  'Input.insertText': [{ text: string }, Nothing];
  'Emulation.setTouchEmulationEnabled': [{ enabled: boolean; maxTouchPoints: number }, Nothing];
  'Input.dispatchTouchEvent': [
    {
      /**
       * A touchEnd must come with an empty `touchPoints`, the other two with at least one point.
       */
      type: 'touchStart' | 'touchMove' | 'touchEnd';
      /**
       * The `id` ties a finger to its earlier events, so it must stay the same from start to end.
       */
      touchPoints: readonly { readonly x: number; readonly y: number; readonly id: number }[];
    },
    unknown,
  ];
  'Input.dispatchMouseEvent': [
    {
      /**
       * A click takes two commands, mousePressed and then mouseReleased, at the same place.
       */
      type: 'mouseMoved' | 'mousePressed' | 'mouseReleased' | 'mouseWheel';
      /**
       * In CSS pixels from the top left of the page's viewport, not of the screen.
       */
      x: number;
      y: number;
      button?: 'left' | 'right' | 'middle';
      /**
       * Counts from 1 for a single click; 2 makes the second press a double click.
       */
      clickCount?: number;
      /**
       * Only for mouseWheel; a positive `deltaY` scrolls down.
       */
      deltaX?: number;
      deltaY?: number;
    },
    Nothing,
  ];
}

/** An event in the page's trace. Times are in microseconds. */
export interface TraceEvent {
  readonly name: string;
  /** Process and thread. */
  readonly pid: number;
  readonly tid: number;
  /**
   * Start of the event on a monotonic clock, so only differences between times mean anything.
   */
  readonly ts: number;
  /**
   * Missing for events without a duration. With `ts` 5000 and `dur` 1500 the event ends at 6500,
   * after 1.5 milliseconds.
   */
  readonly dur?: number;
  /** CPU time of its thread, without the time used by other programs. */
  readonly tdur?: number;
}

/**
 * Event name: its parameters. Most domains stay silent until enabled, for example by Page.enable
 * or Runtime.enable. Tracing.dataCollected may come many times, and the trace is complete only at
 * Tracing.tracingComplete. A request in Fetch.requestPaused hangs until it is continued or failed.
 */
export interface Events {
  'Tracing.dataCollected': { value: TraceEvent[] };
  'Tracing.tracingComplete': { dataLossOccurred: boolean };
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo; waitingForDebugger: boolean };
  'Target.detachedFromTarget': { sessionId: string };
  'Page.frameRequestedNavigation': { frameId: string; url: string };
  'Page.frameStartedNavigating': { frameId: string; url: string; navigationType: string };
  'Page.frameNavigated': { frame: { id: string; parentId?: string; url: string; unreachableUrl?: string } };
  'Page.lifecycleEvent': { frameId: string; loaderId: string; name: string };
  'Page.loadEventFired': { timestamp: number };
  'Page.fileChooserOpened': { backendNodeId: number };
  'Page.javascriptDialogOpening': { type: string; url: string };
  'Runtime.bindingCalled': { name: string; payload: string; executionContextId: number };
  'Runtime.executionContextCreated': {
    /**
     * `name` is the world's name, as given in `worldName`, and `auxData.frameId` tells the frame;
     * together they pick the right `id` for Runtime.evaluate.
     */
    context: { id: number; name: string; auxData?: { frameId?: string } };
  };
  'Runtime.exceptionThrown': { exceptionDetails: ExceptionDetails };
  'Runtime.consoleAPICalled': { type: string; args: RemoteValue[] };
  'Fetch.requestPaused': { requestId: string; frameId: string; request: { url: string } };
  'Inspector.targetCrashed': Nothing;
}
