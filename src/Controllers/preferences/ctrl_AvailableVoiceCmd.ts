/** A list of phrases alone. */
export function AvailableVoiceCmdCtrl(): void {}
