# Compiles the source on the first input line, then runs it.
$ErrorActionPreference = 'Stop'
$source = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadLine()))
Add-Type -TypeDefinition $source -Language CSharp -ReferencedAssemblies UIAutomationClient, UIAutomationTypes, WindowsBase, System.Web.Extensions, System.Drawing, System.Windows.Forms, System.Core, Microsoft.CSharp
[Tavrino.TavrinoHelper]::Serve()
