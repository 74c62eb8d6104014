import { fn_HashTable } from './HashTable';

/** Gathers the failures of one check, field by field, into the text of one popup. */
export class fn_Validations {
  readonly errorList = new fn_HashTable<string>();
  HasErrors = false;
  ErrorMessage = '';

  AddError(field: string, message: string): void {
    const line = `${message}<br>`;
    const known = this.errorList.getItem(field);
    if (known !== undefined) this.errorList.setItem(field, `${known}\n${line}`);
    else this.errorList.setItem(field, this.errorList.length === 0 ? line : `\n${line}`);
    this.HasErrors = true;
    this.ErrorMessage = this.errorList.values().join('');
  }

  RemoveAllErrors(): void {
    this.errorList.clear();
    this.HasErrors = false;
    this.ErrorMessage = '';
  }

  GetErrorMessage(): string {
    return this.ErrorMessage;
  }
}
