/** Both get the request as JSON, `{ask: 'message' | 'open' | 'save', …}`, and print the answer as JSON. */

export const macScript = `
function run([text]) {
  const asked = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  const types = (asked.filters || []).flatMap((filter) => filter.extensions).filter((one) => one !== '*');
  const prompt = asked.title ? { withPrompt: asked.title } : {};
  try {
    if (asked.ask === 'message') {
      const buttons = asked.buttons.slice(0, 3);
      const answer = app.displayDialog(asked.text, {
        withTitle: asked.appName,
        buttons: [...buttons].reverse(),
        defaultButton: buttons[0],
        cancelButton: buttons[asked.cancel],
        withIcon: { error: 'stop', warning: 'caution' }[asked.kind] || 'note',
      });
      return JSON.stringify(buttons.indexOf(answer.buttonReturned));
    }
    if (asked.ask === 'save') {
      const folder = asked.folder ? { defaultLocation: Path(asked.folder) } : {};
      return JSON.stringify([String(app.chooseFileName({ ...prompt, ...folder, defaultName: asked.name }))]);
    }
    const options = { ...prompt, multipleSelectionsAllowed: Boolean(asked.many), ...(asked.at ? { defaultLocation: Path(asked.at) } : {}) };
    const chosen = asked.folder ? app.chooseFolder(options) : app.chooseFile({ ...options, ...(types.length ? { ofType: types } : {}) });
    return JSON.stringify([chosen].flat().map(String));
  } catch (failure) {
    if (failure.errorNumber !== -128) throw failure;
    return JSON.stringify(asked.ask === 'message' ? asked.cancel : []);
  }
}`;

/**
 * Reads the request from VANTORA_DIALOG and sets UTF-8 output before anything is printed, so that
 * paths with other letters survive. A filter named Images with png and jpg becomes
 * 'Images|*.png;*.jpg'. For a message, the form's Tag starts as the cancel index and a pressed
 * button replaces it with its own, so closing the window answers like cancelling. Paths go to
 * ConvertTo-Json as an argument, because a pipe would unroll a list of one into a bare string. The
 * invisible owner form is topmost, which keeps the file dialogs in front.
 */
export const windowsScript = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms
Add-Type -AssemblyName System.Drawing
[Windows.Forms.Application]::EnableVisualStyles()
$asked = $env:VANTORA_DIALOG | ConvertFrom-Json
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
$filter = @($asked.filters | ForEach-Object { $_.name + '|' + (@($_.extensions | ForEach-Object { '*.' + $_ }) -join ';') }) -join '|'
if ($asked.ask -eq 'message') {
  $form = New-Object Windows.Forms.Form -Property @{
    Text = $asked.appName; TopMost = $true; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'; StartPosition = 'CenterScreen'
    FormBorderStyle = 'FixedDialog'; MinimizeBox = $false; MaximizeBox = $false; Tag = $asked.cancel; Padding = '16,16,16,12'
  }
  $rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; FlowDirection = 'TopDown' }
  $rows.Controls.Add((New-Object Windows.Forms.Label -Property @{ Text = $asked.text; AutoSize = $true; MaximumSize = '420,0' }))
  $row = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; Margin = '0,16,0,0' }
  for ($index = 0; $index -lt $asked.buttons.Count; $index++) {
    $button = New-Object Windows.Forms.Button -Property @{ Text = $asked.buttons[$index]; Tag = $index; AutoSize = $true }
    $button.Add_Click({ $form.Tag = $this.Tag; $form.Close() })
    if ($index -eq 0) { $form.AcceptButton = $button }
    if ($index -eq $asked.cancel) { $form.CancelButton = $button }
    $row.Controls.Add($button)
  }
  $rows.Controls.Add($row)
  $form.Controls.Add($rows)
  [void]$form.ShowDialog()
  ConvertTo-Json $form.Tag
} elseif ($asked.ask -eq 'open' -and $asked.folder) {
  $dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{ Description = $asked.title; SelectedPath = $asked.at }
  $paths = if ($dialog.ShowDialog($owner) -eq 'OK') { @($dialog.SelectedPath) } else { @() }
  ConvertTo-Json @($paths)
} elseif ($asked.ask -eq 'open') {
  $dialog = New-Object Windows.Forms.OpenFileDialog -Property @{ Title = $asked.title; Filter = $filter; Multiselect = [bool]$asked.many; InitialDirectory = $asked.at }
  $paths = if ($dialog.ShowDialog($owner) -eq 'OK') { @($dialog.FileNames) } else { @() }
  ConvertTo-Json @($paths)
} else {
  $dialog = New-Object Windows.Forms.SaveFileDialog -Property @{ Title = $asked.title; Filter = $filter; FileName = $asked.name; InitialDirectory = $asked.folder }
  $paths = if ($dialog.ShowDialog($owner) -eq 'OK') { @($dialog.FileName) } else { @() }
  ConvertTo-Json @($paths)
}`;
