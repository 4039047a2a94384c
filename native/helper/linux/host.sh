# Does under Mono what PowerShell does on Windows: compiles the source on the first input line, then runs it.
set -e
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
trap 'exit 1' TERM
# Unlike "head", "read" takes no byte beyond the line.
read -r source
printf %s "$source" | base64 -d >"$folder/helper.cs"
mcs -langversion:5 -codepage:utf8 -warnaserror -optimize -r:WindowsBase -r:System.Drawing -r:System.Web.Extensions \
  -out:"$folder/helper.exe" "$folder/helper.cs" >&2 </dev/null
exec mono "$folder/helper.exe" "$folder"
