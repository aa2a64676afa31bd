/*
 * Runs a callback once per schedule call; repeating is up to the caller. With an initial delay of
 * 100 and a maximum of 300, successive firings wait 100, 200, 300 and 300, until a reset.
 */
import { clearTimeout, setTimeout } from '../environment/time';

/** A one-shot timer whose delay doubles each time that it fires. */
export class RetryTimer {
  private _currentDelay: number;
  private _timeoutId: number | undefined;

  constructor(
    private readonly _initialDelay: number,
    private readonly _maxDelay: number,
  ) {
    this._currentDelay = _initialDelay;
  }

  schedule(fn: () => void): void {
    clearTimeout(this._timeoutId);
    this._timeoutId = setTimeout(() => {
      // Raised before the callback, which may itself schedule the next attempt.
      this._currentDelay = Math.min(this._currentDelay * 2, this._maxDelay);
      fn();
    }, this._currentDelay);
  }

  reset(): void {
    clearTimeout(this._timeoutId);
    this._currentDelay = this._initialDelay;
  }
}
